/** What a tap changes lies under the finger at once, so the second half of a double tap meets what it did not mean. */

export const isSecondTap = (event: MouseEvent): boolean => event.detail > 1

/** For `@click.capture`: nothing inside gets it. */
export function dropSecondTap(event: MouseEvent): void {
  if (!isSecondTap(event)) return
  event.preventDefault()
  event.stopPropagation()
}
