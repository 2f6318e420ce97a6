interface Switch {
  caption: string
  id: string
  /** The class that it switches, on `target` or on the body. */
  state?: string
  target?: string
}

export const switches: Record<string, Switch[]> = {
  Layout: [
    { caption: 'Fixed', id: 'chk-fixed', state: 'layout-fixed' },
    { caption: 'Boxed', id: 'chk-boxed', state: 'layout-boxed' },
    { caption: 'RTL', id: 'chk-rtl' },
  ],
  Aside: [
    { caption: 'Collapsed', id: 'chk-collapsed', state: 'aside-collapsed' },
    { caption: 'Collapsed Text', id: 'chk-collapsed-text', state: 'aside-collapsed-text' },
    { caption: 'Float', id: 'chk-float', state: 'aside-float' },
    { caption: 'Hover', id: 'chk-hover', state: 'aside-hover' },
    { caption: 'Show Scrollbar', id: 'chk-scroll', state: 'show-scrollbar', target: '.sidebar' },
  ],
}

const colours = ['info', 'green', 'purple', 'danger']

/** Four themes with a light menu, and the same four with a dark one. */
export const themes = [
  ...colours.map((colour) => ({ split: [`bg-${colour}`, `bg-${colour}-light`], menu: 'bg-white' })),
  ...colours.map((colour) => ({ split: [`bg-${colour}-dark`, `bg-${colour}`], menu: 'bg-gray-dark' })),
].map((theme, index) => ({ ...theme, sheet: `themes/theme-${'abcdefgh'[index]}.css` }))

/** Sets the switches to match the body's classes, and then shows the panel, if there is one. */
export function showSettingsPanel(): void {
  for (const { id, state, target } of Object.values(switches).flat()) {
    const box = document.getElementById(id)
    if (box instanceof HTMLInputElement && state && !target) box.checked = document.body.classList.contains(state)
  }
  document.querySelector('.offsidebar')?.classList.remove('d-none')
}
