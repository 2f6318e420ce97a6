const fields = 'input:not([type=checkbox]), select'

/**
 * Handles Enter in a group of fields. A phone's keyboard calls this key "next", so it focuses the next field instead of
 * sending the form, and after the last one closes the keyboard. From a field with a `data-column` it leads to the next
 * one of that column, in the row below.
 */
export function enterNextField(event: KeyboardEvent): void {
  const { target, currentTarget: group, isComposing } = event
  if (isComposing || !(group instanceof HTMLElement && target instanceof HTMLElement)) return
  if (!target.matches('input, select')) return
  event.preventDefault()
  const following = [...group.querySelectorAll<HTMLElement>(fields)]
    .filter((field) => target.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING)
  const { column } = target.dataset
  const next = following.find((field) => column && field.dataset.column === column) ?? following[0]
  if (!next) return target.blur()
  next.focus()
  if (next instanceof HTMLInputElement) next.select()
}
