/**
 * The focus always has a place. When what holds it goes, it moves to the next row or to what was around it; when a
 * dialog or an alert goes, it returns to where it was before.
 */

/** An element and all that is around it, inside out, each with the neighbours that it had when it took the focus. */
type Trail = { element: HTMLElement; neighbours: (Element | null)[] }[]

/** Where the focus last was on each surface (the page, a dialog, an alert), the latest last. */
let trails: Trail[] = []

export function keepFocus(): void {
  addEventListener('focusin', ({ target }) => {
    const trail = target instanceof HTMLElement ? trailOf(target) : []
    if (!trail.length) return
    const others = trails.filter((other) => surfaceOf(other)?.isConnected && surfaceOf(other) !== surfaceOf(trail))
    trails = [...others, trail]
  })

  // Not before the next frame: whoever has a better place for the focus comes first.
  let frame = 0
  new MutationObserver(() => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(settleFocus)
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['inert'] })
}

/** Finds the focus a place, if it has lost its own. */
export function settleFocus(): void {
  const holder = trails.at(-1)?.[0]?.element
  if (!holder || (isInReach(holder) && !holder.matches(':disabled'))) return

  const trail = trails.findLast((each) => isInReach(surfaceOf(each))) ?? []
  const stayed = trail.findIndex(({ element }) => isInReach(element))
  const place = besideRow(trail[stayed - 1]) ?? trail[stayed]?.element
  // Of a screen that has gone, only what surrounds all screens has stayed: Tab goes on in the new one.
  if (place) focusOn(place.querySelector('#screen-name')?.closest('main') ?? place)
}

/** What Tab stops at, in its order. */
export const tabStops = (within: Element): HTMLElement[] =>
  [...within.querySelectorAll<HTMLElement>('a[href], button, input, select, textarea, summary, iframe, [tabindex]')]
    .filter((element) => element.tabIndex >= 0 && !element.matches(':disabled') && isInReach(element))

const pressable = (row: Element) => [...row.querySelectorAll<HTMLElement>('a[href], button:not(:disabled)')]

/** In the row after the one that went, or else in the one before. No field: it would bring up a phone's keyboard. */
function besideRow(gone: Trail[number] | undefined): HTMLElement | undefined {
  return gone?.neighbours
    .flatMap((neighbour) => (neighbour?.tagName === gone.element.tagName ? pressable(neighbour) : []))
    .find(isInReach)
}

/** Also on what takes no focus by itself, or no longer, so that Tab goes on from there. */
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
