import { readStored, writeStored } from '@/client/platform/device/storage'

/**
 * Classes that a click switches on and off, by attributes of the element clicked: `data-toggle-state` names the class,
 * `data-target` selects where it goes (the body without it). They survive a reload unless `data-no-persist` is there.
 */

const STORED_AS = 'jq-toggleState'

/** The classes that people switched on, in that order; nothing when no list is stored. */
function storedClasses(): string[] | undefined {
  try {
    const stored: unknown = JSON.parse(readStored(STORED_AS) ?? '')
    return Array.isArray(stored) ? stored : undefined
  } catch {
    return undefined
  }
}

const store = (classes: string[]) => writeStored(STORED_AS, JSON.stringify(classes))

export const StateToggler = {
  addState(name: string) {
    store([...storedClasses() ?? [], name])
  },

  removeState(name: string) {
    const classes = storedClasses()
    if (!classes) return
    const position = classes.indexOf(name)
    store(classes.filter((_class, index) => index !== position))
  },

  restoreState(element: { classList: { add(name: string): unknown } }) {
    for (const name of storedClasses() ?? []) element.classList.add(name)
  },
}

/** Makes the elements that are on the page now answer clicks; calling it again binds none twice. */
export function initToggleState(): void {
  for (const toggler of document.querySelectorAll<HTMLElement>('[data-toggle-state]')) {
    toggler.addEventListener('click', toggle)
  }
}

function toggle(this: HTMLElement, click: Event) {
  click.stopPropagation()
  const { toggleState: name, target, noPersist } = this.dataset
  if (name) {
    const targets = target ? [...document.querySelectorAll(target)] : [document.body]
    const isOn = targets.some((element) => element.classList.contains(name))
    for (const element of targets) element.classList.toggle(name, !isOn)
    if (noPersist === undefined) StateToggler[isOn ? 'removeState' : 'addState'](name)
  }
  // What sizes itself to the window lays itself out again.
  window.dispatchEvent(new Event('resize'))
}
