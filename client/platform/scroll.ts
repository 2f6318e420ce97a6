import { type Router, type RouterScrollBehavior, START_LOCATION } from 'vue-router'

/** How far down each screen was when it was left. */
const leftAt = new Map<string, number>()
let moves = 0

export function rememberScrolling(router: Router): void {
  router.afterEach((_to, from, failure) => {
    if (failure) return
    moves++
    if (from !== START_LOCATION) leftAt.set(from.path, scrollY)
  })
}

/** A screen begins at its top, unless one returns: by Back, or from a screen whose path continues its own. */
export const scrollBehavior: RouterScrollBehavior = async (to, from, saved) => {
  const top = saved?.top ?? (from.path.startsWith(`${to.path}/`) ? leftAt.get(to.path) : undefined)
  // A section that a link names comes to stand under the top bar.
  if (top === undefined && to.hash) return { el: to.hash, top: 64, behavior: 'smooth' }
  // The first screen is there already, and to ask for it would only hold it up.
  if (top === undefined) return from !== START_LOCATION && { top: 0, behavior: 'instant' }
  return await grownTo(top) && { top, behavior: 'instant' }
}

/** Waits a while for the rows that make the screen so long. Tells whether the person has stayed put meanwhile. */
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
