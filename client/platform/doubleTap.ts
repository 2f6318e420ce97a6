/** Elements that people press quickly on purpose: fields, and `data-quick`, such as arrows that turn pages. */
const quick = 'input, label, select, textarea, [data-quick]'

/** Milliseconds and pixels that may lie between the taps of a double tap. Phones count every tap as a first one. */
const doubleTap = { pause: 350, distance: 24 }

/**
 * Buttons that remove their row, which moves the next one under the pointer. A second press within `pause` milliseconds
 * after a removal is a double tap, and a later one is meant for the next row.
 */
const removal = { mark: '[data-removes-row]', pause: 250 }

const hits = (press: MouseEvent | undefined, what: string) =>
  press?.target instanceof Element && press.target.closest(what) !== null

/**
 * Ignores the second tap of a double tap on the whole page, unless both taps hit `quick` elements: the first one may
 * have changed what is under the finger. Also ignores the click of a tap that has opened something already when the
 * finger was lifted, as on a calendar's day: the click comes later, and would close it.
 */
export function dropSecondTaps(): void {
  /** The latest press, until its click. */
  let down: PointerEvent | undefined
  let last: { press: MouseEvent; isQuick: boolean; removedAt?: number } | undefined

  function isSecondTap(press: MouseEvent): boolean {
    if (down?.pointerType !== 'touch' || !last) return press.detail > 1
    const { timeStamp, clientX, clientY } = last.press
    return press.timeStamp - timeStamp < doubleTap.pause
      && Math.hypot(press.clientX - clientX, press.clientY - clientY) < doubleTap.distance
  }

  addEventListener('pointerdown', (press) => (down = press), { capture: true })
  // A double click of a mouse would select the text that is now under the pointer.
  addEventListener('mousedown', (press) => {
    if (press.detail > 1 && hits(last?.press, 'a, button') && !hits(press, quick)) press.preventDefault()
  }, { capture: true })
  addEventListener('click', (press) => {
    // A click without a count comes from the keyboard, or follows from a press on a label or a button.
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
