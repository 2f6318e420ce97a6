import { readStored, writeStored } from '@/client/platform/device/storage'

/**
 * Classes that a click switches on and off. On the clicked element, `data-toggle-state` names the class and
 * `data-target` selects the elements that get it, or else the body does. Classes survive a reload, except with
 * `data-no-persist`.
 */

const STORED_AS = 'jq-toggleState'

/** Returns the classes that were switched on, in that order, or undefined if no list is stored. */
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

/** Makes the elements that are on the page now answer clicks. Calling it again adds no second listener. */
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
  // Elements that depend on the window's size adapt to the new layout.
  window.dispatchEvent(new Event('resize'))
}
