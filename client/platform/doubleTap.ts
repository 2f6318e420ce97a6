/** What people press quickly on purpose: fields, and what is marked for it, such as the arrows that turn pages. */
const quick = 'input, label, select, textarea, [data-quick]'

/** Phones count every tap as a first one, so fingers are counted here: by milliseconds and pixels from tap to tap. */
const doubleTap = { pause: 350, distance: 24 }

/**
 * What takes its row away, and brings the next one under the pointer. Who presses twice means one row, and who goes on
 * pressing one after the other: by the milliseconds since the last that went.
 */
const removal = { mark: '[data-removes-row]', pause: 250 }

const hits = (press: MouseEvent | undefined, what: string) =>
  press?.target instanceof Element && press.target.closest(what) !== null

/**
 * What a press changes lies under the finger at once, so the second half of a double tap would meet what it did not
 * mean. On the whole page it presses nothing, unless both halves hit what is `quick`. Nor does a tap that has opened
 * something already when its finger was lifted, as on a calendar's day: its click comes after that, and would close it.
 */
export function dropSecondTaps(): void {
  /** Until its click. */
  let down: PointerEvent | undefined
  let last: { press: MouseEvent; isQuick: boolean; removedAt?: number } | undefined

  function isSecondTap(press: MouseEvent): boolean {
    if (down?.pointerType !== 'touch' || !last) return press.detail > 1
    const { timeStamp, clientX, clientY } = last.press
    return press.timeStamp - timeStamp < doubleTap.pause
      && Math.hypot(press.clientX - clientX, press.clientY - clientY) < doubleTap.distance
  }

  addEventListener('pointerdown', (press) => (down = press), { capture: true })
  // A mouse would mark the text that has come under it.
  addEventListener('mousedown', (press) => {
    if (press.detail > 1 && hits(last?.press, 'a, button') && !hits(press, quick)) press.preventDefault()
  }, { capture: true })
  addEventListener('click', (press) => {
    // The keyboard's, or one that a press of a label or a button has made.
    if (!press.detail) return
    const isSecond = isSecondTap(press)
    const mayRepeat = !isSecond || !!last?.isQuick
    const isQuick = mayRepeat && hits(press, quick)
    const removes = hits(press, removal.mark)
    const sinceRemoval = press.timeStamp - (last?.removedAt ?? Infinity)
    const isCovered = hits(down, '[inert]')
    const counts = !isCovered && (!isSecond || isQuick || (removes && sinceRemoval >= removal.pause))
    last = { press, isQuick, removedAt: removes ? (counts ? press.timeStamp : last?.removedAt) : undefined }
    down = undefined
    if (counts) return
    press.preventDefault()
    press.stopImmediatePropagation()
  }, { capture: true })
}
