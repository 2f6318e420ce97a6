const fields = 'input:not([type=checkbox]), select'

/**
 * For Enter, which on a phone's keyboard says "next", in a group of fields: it leads to the next and sends no form.
 * After the last one the keyboard goes.
 */
export function enterNextField(event: KeyboardEvent): void {
  const { target, currentTarget: group, isComposing } = event
  if (isComposing || !(group instanceof HTMLElement && target instanceof HTMLElement)) return
  if (!target.matches('input, select')) return
  event.preventDefault()
  const next = [...group.querySelectorAll<HTMLElement>(fields)]
    .find((field) => target.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING)
  if (!next) return target.blur()
  next.focus()
  if (next instanceof HTMLInputElement) next.select()
}
