import { type InjectionKey, nextTick, onScopeDispose, shallowReactive, watch } from 'vue'
import { shownAlert } from './alerts'
import type { DialogId } from './dialogIds'
import { settleFocus } from './focus'
import { addLayer } from './layers'

/** What an `AppDialog` does when it is asked to. */
interface Dialog {
  id: DialogId
  /** Asks about what stands in it unsaved, if anything does. */
  mayClose(): true | Promise<boolean>
  takeFocus(): void
  dismiss(isBack?: boolean): unknown
}

/** The dialogs that the page has. */
const known = new Set<Dialog>()

/** Those that are open, the topmost last. */
const open = shallowReactive<Dialog[]>([])

/** Provided to all that a dialog holds. */
export const inDialog: InjectionKey<boolean> = Symbol('inDialog')

/** Opens the `AppDialog` with this id, over those already open. Done once its content is on screen. */
export async function openDialog(id: DialogId): Promise<void> {
  // What its opener has just changed may be what draws it.
  await nextTick()
  const dialog = [...known].find((other) => other.id === id)
  if (!dialog) throw new Error(`There is no dialog "${id}" on this page`)
  if (open.includes(dialog)) return

  open.push(dialog)
  await nextTick()
  if (open.at(-1) === dialog) dialog.takeFocus()
}

/**
 * Closes it, unless the person wants to go on with what stands in it unsaved; the focus returns to where it was. Tells
 * whether it is closed.
 */
export async function closeDialog(id: DialogId): Promise<boolean> {
  const dialog = open.find((other) => other.id === id)
  const answer = dialog?.mayClose() ?? true
  if (answer !== true && !await answer) return false
  close(dialog)
  await nextTick()
  settleFocus()
  return true
}

/** Makes a dialog known for the life of its component. Its depth is how many lie under it, or -1 while closed. */
export function useDialog(dialog: Dialog): { depth(): number; isCovered(): boolean } {
  known.add(dialog)
  onScopeDispose(() => {
    known.delete(dialog)
    close(dialog)
  })

  watch(() => open.includes(dialog), (isOpen, _, onCleanup) => {
    if (isOpen) onCleanup(addLayer({ dismiss: dialog.dismiss, end: () => close(dialog) }))
  }, { flush: 'sync' })

  return {
    depth: () => open.indexOf(dialog),
    isCovered: () => open.includes(dialog) && (isAsked() || open.at(-1) !== dialog),
  }
}

function close(dialog: Dialog | undefined): void {
  if (dialog && open.includes(dialog)) open.splice(open.indexOf(dialog), 1)
}

/** An alert waits for a press. Under one that goes by itself the screen may change already. */
const isAsked = () => shownAlert.value !== undefined && !shownAlert.value.closeAfter

watch(() => open.length > 0 || isAsked(), (isCovered) => {
  document.getElementById('app')?.toggleAttribute('inert', isCovered)
})

/** The page behind does not scroll, and does not jump when its scroll bar goes. */
watch(() => open.length > 0 || shownAlert.value !== undefined, (isCovered) => {
  const width = window.innerWidth - document.documentElement.clientWidth
  if (isCovered) document.body.style.setProperty('--scroll-bar', `${width}px`)
  document.body.classList.toggle('modal-open', isCovered)
})
