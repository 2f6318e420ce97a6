const fields = 'input:not([type=checkbox]), select'

/**
 * For Enter, which on a phone's keyboard says "next", in a group of fields: it leads to the next and sends no form.
 * After the last one the keyboard goes. What is mostly typed row by row says its `data-column`, and leads down there.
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
