import { afterAll, expect, it } from 'vitest'
import { flawsOf } from './flaws'
import { missingOnPhones } from './reach'
import { closeLines, loginOf, travel, visits } from './visits'
import { openWalker, type Walker } from './walker'
import type { Person } from './ways'

/** Declares the tests of these people's routes; `-t 'route clients '` runs those of one route. */
export function walkAs(walking: Person[], widths: number[]): void {
  const walkers = new Map<string, Walker>()
  for (const width of widths) {
    for (const visit of visits.filter(({ as }) => walking.includes(as))) {
      it(`route ${visit.name} as ${visit.as} at ${width} px`, async (test) => {
        const key = `${visit.as} ${width}`
        const walker = walkers.get(key) ?? await openWalker(await loginOf(visit.as), width)
        walkers.set(key, walker)
        // Errors on this screen, or state that was stored for it, must not reach the next one.
        const drop = () => walker.page.context().close().then(() => void walkers.delete(key))
        test.onTestFailed(drop)
        if (visit.state || visit.from) test.onTestFinished(drop)

        const end = await travel(walker, visit)
        expect(await walker.page.evaluate(drawnText), 'what the screen says').not.toBe('')
        expect(await flawsOf(walker.page)).toEqual([])
        if (width > 1000) {
          const missing = (await missingOnPhones(walker.page)).filter((name) => !visit.onlyAtDesks?.test(name))
          expect(missing, 'what cannot be pressed on a phone').toEqual([])
        }
        expect(await walker.routeName(), 'the route shown in the end').toBe(end)
      })
    }
  }
  afterAll(closeLines)
}

/** Runs in the page. Returns the screen's own text, without the heading that the layout adds. */
function drawnText(): string {
  const lent = document.querySelector<HTMLElement>('.screen-name')
  const text = document.querySelector('main')?.innerText ?? ''
  return (lent?.checkVisibility() ? text.replace(lent.innerText, '') : text).trim()
}
