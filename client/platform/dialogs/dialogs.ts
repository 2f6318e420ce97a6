import { type InjectionKey, nextTick, onScopeDispose, shallowReactive, watch } from 'vue'
import { shownAlert } from './alerts'
import type { DialogId } from './dialogIds'
import { settleFocus } from './focus'
import { addLayer } from './layers'

/** The part of an `AppDialog` that this module uses. */
interface Dialog {
  id: DialogId
  /** Returns `true` if the dialog has no unsaved changes, or else asks about them. */
  mayClose(): true | Promise<boolean>
  takeFocus(): void
  dismiss(isBack?: boolean): unknown
}

/** All dialogs on the page, open or closed. */
const known = new Set<Dialog>()

/** The open dialogs, the topmost last. */
const open = shallowReactive<Dialog[]>([])

/** Provided by a dialog to all components in it. */
export const inDialog: InjectionKey<boolean> = Symbol('inDialog')

/** Opens the `AppDialog` with this id above those that are open. Settles once its content is on screen. */
export async function openDialog(id: DialogId): Promise<void> {
  // The caller may just have changed what renders the dialog.
  await nextTick()
  const dialog = [...known].find((other) => other.id === id)
  if (!dialog) throw new Error(`There is no dialog "${id}" on this page`)
  if (open.includes(dialog)) return

  open.push(dialog)
  await nextTick()
  if (open.at(-1) === dialog) dialog.takeFocus()
}

/**
 * Closes the dialog, unless the person wants to keep editing its unsaved changes. The focus returns to where it was.
 * Returns whether the dialog is closed.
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

/** Registers a dialog for the life of its component. `depth` counts the dialogs below it, and is -1 while closed. */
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

/** True while an alert waits for a press. Below one that closes by itself the page stays usable. */
const isAsked = () => shownAlert.value !== undefined && !shownAlert.value.closeAfter

watch(() => open.length > 0 || isAsked(), (isCovered) => {
  document.getElementById('app')?.toggleAttribute('inert', isCovered)
})

/** Keeps the page behind from scrolling, and from jumping when its scroll bar disappears. */
watch(() => open.length > 0 || shownAlert.value !== undefined, (isCovered) => {
  const width = window.innerWidth - document.documentElement.clientWidth
  if (isCovered) document.body.style.setProperty('--scroll-bar', `${width}px`)
  document.body.classList.toggle('modal-open', isCovered)
})
