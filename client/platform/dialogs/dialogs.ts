import type Modal from 'bootstrap/js/dist/modal'
import { nextTick } from 'vue'
import type { Router } from 'vue-router'

interface OpenDialog {
  element: HTMLElement
  modal: Modal
}

/** The open dialogs, the topmost last. */
const open: OpenDialog[] = []

/** Opens the `AppDialog` with this id, over those already open. Done once its content is on screen. */
export async function openDialog(id: string): Promise<void> {
  const [element, { default: Modal }] = await Promise.all([elementOnPage(id), import('bootstrap/js/dist/modal')])
  if (!element) return console.warn(`There is no dialog "${id}" on this page`)
  if (open.some((each) => each.element === element)) return

  const openedFrom = document.activeElement
  const dialog = { element, modal: new Modal(element, { focus: false }) }
  element.addEventListener('hidden.bs.modal', () => {
    dialog.modal.dispose()
    open.splice(open.indexOf(dialog), 1)
    arrange()
    if (openedFrom instanceof HTMLElement) openedFrom.focus()
  }, { once: true })

  if (open.length === 0) keepRoomOfScrollBar()
  dialog.modal.show()
  open.push(dialog)
  arrange()
  await nextTick()
  const first = element.querySelector<HTMLElement>('[autofocus]') ?? element
  first.focus()
}

export async function closeDialog(id: string): Promise<void> {
  open.find(({ element }) => element.id === id)?.modal.hide()
  await nextTick()
}

/** A dialog ends with its page; the phone's back button closes the topmost one and stays on the page. */
export function tieDialogsTo(router: Router): void {
  router.beforeEach((to) => {
    const dialog = open.at(-1)
    const cameByHistory = router.options.history.location === to.fullPath
    if (!dialog || !cameByHistory) return true
    if (dialog.element.dataset.bsBackdrop !== 'static') dialog.modal.hide()
    return false
  })
  router.afterEach((to, from, failure) => {
    if (!failure && to.path !== from.path) open.toReversed().forEach(({ modal }) => modal.hide())
  })
}

/** The page may still be loading its dialogs when one is asked for. */
async function elementOnPage(id: string): Promise<HTMLElement | null> {
  for (let tries = 0; tries < 60 && !document.getElementById(id); tries++) {
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  return document.getElementById(id)
}

/**
 * Each dialog lies over its backdrop and both over the dialog below. Only the topmost can be used, and the page only
 * when none is open.
 */
function arrange(): void {
  const backdrops = document.querySelectorAll<HTMLElement>('.modal-backdrop')
  open.forEach(({ element }, depth) => {
    const backdrop = backdrops[depth]
    if (backdrop) backdrop.style.zIndex = String(1046 + 2 * depth)
    element.style.zIndex = String(1047 + 2 * depth)
    element.inert = depth < open.length - 1
  })
  document.getElementById('app')?.toggleAttribute('inert', open.length > 0)
  document.body.classList.toggle('modal-open', open.length > 0)
}

/** The page behind does not scroll, and does not jump when its scroll bar goes. */
function keepRoomOfScrollBar(): void {
  const width = window.innerWidth - document.documentElement.clientWidth
  document.body.style.setProperty('--scroll-bar', `${width}px`)
}
