/** What a tap changes lies under the finger at once, so the second half of a double tap meets what it did not mean. */

export const isSecondTap = (event: MouseEvent): boolean => event.detail > 1 || (event.detail === 1 && followsTap)

/** For `@click.capture`: nothing inside gets it. */
export function dropSecondTap(event: MouseEvent): void {
  if (!isSecondTap(event)) return
  event.preventDefault()
  event.stopPropagation()
}

/** Safari on phones counts every tap as a first one, so the fingers are counted here. */
let followsTap = false
let latest: PointerEvent | undefined
addEventListener('pointerdown', (touch) => {
  followsTap = touch.pointerType === 'touch' && !!latest && touch.timeStamp - latest.timeStamp < 350
    && Math.hypot(touch.clientX - latest.clientX, touch.clientY - latest.clientY) < 40
  latest = touch
}, { capture: true, passive: true })
