import { type Router, type RouterScrollBehavior, START_LOCATION } from 'vue-router'

/** Pixels by which each screen was scrolled when it was left. */
const leftAt = new Map<string, number>()
let moves = 0

export function rememberScrolling(router: Router): void {
  router.afterEach((_to, from, failure) => {
    if (failure) return
    moves++
    if (from !== START_LOCATION) leftAt.set(from.path, scrollY)
  })
}

/**
 * Scrolls to the top of a screen, or to where it was left if the person returns: by Back, or from a screen below it, as
 * from a client's file to the list.
 */
export const scrollBehavior: RouterScrollBehavior = async (to, from, saved) => {
  const top = saved?.top ?? (from.path.startsWith(`${to.path}/`) ? leftAt.get(to.path) : undefined)
  // Scrolls to the section that the link names, just below the top bar.
  if (top === undefined && to.hash) return { el: to.hash, top: 64, behavior: 'smooth' }
  // The first screen is at its top already, and scrolling would only delay it.
  if (top === undefined) return from !== START_LOCATION && { top: 0, behavior: 'instant' }
  return await grownTo(top) && { top, behavior: 'instant' }
}

/**
 * Waits up to 3 seconds for the rows that make the screen long enough. Returns false if the person has done something
 * meanwhile, and must not be moved.
 */
async function grownTo(top: number): Promise<boolean> {
  const move = moves
  const deadline = performance.now() + 3000
  const touched = new AbortController()
  for (const event of ['wheel', 'pointerdown', 'keydown']) {
    addEventListener(event, () => touched.abort(), { signal: touched.signal, passive: true })
  }

  const isWanted = () => move === moves && !touched.signal.aborted
  const isShort = () => document.documentElement.scrollHeight - innerHeight < top - 1
  while (isWanted() && isShort() && performance.now() < deadline) await new Promise(requestAnimationFrame)

  const wanted = isWanted()
  touched.abort()
  return wanted
}
