/**
 * Keeps the focus from getting lost. If the focused element disappears, the focus moves to the next row or to what was
 * around the element. When a dialog or an alert closes, it returns to where it was before.
 */

/** An element and its ancestors, from the inside out, each with the neighbours that it had when it got the focus. */
type Trail = { element: HTMLElement; neighbours: (Element | null)[] }[]

/** The last focused element of each surface (the page, a dialog, an alert), the latest last. */
let trails: Trail[] = []

export function keepFocus(): void {
  addEventListener('focusin', ({ target }) => {
    const trail = target instanceof HTMLElement ? trailOf(target) : []
    if (!trail.length) return
    const others = trails.filter((other) => surfaceOf(other)?.isConnected && surfaceOf(other) !== surfaceOf(trail))
    trails = [...others, trail]
  })

  // Waits for the next frame, so that other code can choose a better place for the focus first.
  let frame = 0
  new MutationObserver(() => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(settleFocus)
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['inert'] })
}

/** Moves the focus to the best place that is left, if its element has disappeared. */
export function settleFocus(): void {
  const holder = trails.at(-1)?.[0]?.element
  if (!holder || (isInReach(holder) && !holder.matches(':disabled'))) return

  const trail = trails.findLast((each) => isInReach(surfaceOf(each))) ?? []
  const stayed = trail.findIndex(({ element }) => isInReach(element))
  const place = besideRow(trail[stayed - 1]) ?? trail[stayed]?.element
  // If the whole screen has disappeared, only the frame around all screens is left. Tab then goes on in the new screen.
  if (place) focusOn(place.querySelector('#screen-name')?.closest('main') ?? place)
}

/** Returns the elements at which Tab stops, in its order. */
export const tabStops = (within: Element): HTMLElement[] =>
  [...within.querySelectorAll<HTMLElement>('a[href], button, input, select, textarea, summary, iframe, [tabindex]')]
    .filter((element) => element.tabIndex >= 0 && !element.matches(':disabled') && isInReach(element))

const pressable = (row: Element) => [...row.querySelectorAll<HTMLElement>('a[href], button:not(:disabled)')]

/**
 * Returns a link or a button in the row after the deleted one, or else in the row before. Not a field, which would open
 * a phone's keyboard.
 */
function besideRow(gone: Trail[number] | undefined): HTMLElement | undefined {
  return gone?.neighbours
    .flatMap((neighbour) => (neighbour?.tagName === gone.element.tagName ? pressable(neighbour) : []))
    .find(isInReach)
}

/** Focuses an element, even if it cannot take the focus by itself or no longer, so that Tab goes on from there. */
function focusOn(place: HTMLElement): void {
  const element = place.matches(':disabled') ? place.parentElement ?? place : place
  if (element.tabIndex < 0 && !element.hasAttribute('tabindex')) {
    element.tabIndex = -1
    element.classList.add('holds-focus')
    element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true })
  }
  element.focus({ preventScroll: true })
}

function trailOf(element: HTMLElement | null): Trail {
  if (!element || element === document.body) return []
  const neighbours = [element.nextElementSibling, element.previousElementSibling]
  return [{ element, neighbours }, ...trailOf(element.parentElement)]
}

const surfaceOf = (trail: Trail) => trail.at(-1)?.element

const isInReach = (element: Element | undefined): boolean =>
  element !== undefined && element.getClientRects().length > 0 && !element.closest('[inert]')
