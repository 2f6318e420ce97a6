import { afterAll, expect, it } from 'vitest'
import type { Login } from '@/client/platform/connection/serverConnection'
import { besideApp } from '../support'
import { flawsOfLayout } from '../walk/flaws'
import { addressOf, closeLines, loginOf, travel, valueOf, type Visit, visits } from '../walk/visits'
import { goTo, openWalker, type Walker } from '../walk/walker'
import type { Person } from '../walk/ways'
import type { Screen } from './screen'
import { type LastingScreen, patience, startWebKit } from './webkit'

declare global {
  interface Window {
    presses?: string[]
  }
}

/** The same person's pages in Chromium and in Safari's engine. */
interface Pair {
  walker: Walker
  screen: LastingScreen
}

/** Declares a test for each route of these people: Safari's engine has to show what Chromium shows. */
export function compareAs(looking: Person[], width: number, address: string): void {
  const pairs = new Map<Person, Pair>()

  async function drop(person: Person): Promise<void> {
    const pair = pairs.get(person)
    pairs.delete(person)
    await pair?.walker.page.context().close()
    await pair?.screen.end()
  }

  for (const visit of visits.filter(({ as }) => looking.includes(as))) {
    it(`route ${visit.name} as ${visit.as} at ${width} px`, async (test) => {
      const pair = pairs.get(visit.as) ?? await openPair(await loginOf(visit.as), width, address)
      pairs.set(visit.as, pair)
      // State that was stored for this screen must not reach the next one.
      if (visit.state || visit.from) test.onTestFinished(() => drop(visit.as))
      test.onTestFailed(() => drop(visit.as))

      await travel(pair.walker, visit)
      await follow(pair, visit)
      await expect.poll(() => differences(pair), { timeout: patience, interval: 200 }).toEqual([])
    })
  }
  afterAll(async () => {
    await Promise.all([...pairs.keys()].map(drop))
    await closeLines()
  })
}

async function openPair(login: Login | undefined, width: number, address: string): Promise<Pair> {
  const [walker, screen] = await Promise.all([openWalker(login, width), startWebKit(address, width)])
  await walker.page.addInitScript(notePresses)
  if (login) {
    // An address without the app, which would take the login for one that has ended.
    await screen.open(besideApp)
    await store(screen, 'korvana-login', login)
  }
  return { walker, screen }
}

const store = (screen: Screen, key: string, value: unknown) =>
  screen.run(`localStorage.setItem(${JSON.stringify(key)}, ${JSON.stringify(JSON.stringify(value))})`)

/** Runs in Chromium's page. Records the target of each press as an XPath that finds it by its text. */
function notePresses(): void {
  const wordsOf = (element: Element) => document.evaluate('normalize-space()', element).stringValue
  window.presses = []
  addEventListener('pointerdown', ({ target }) => {
    const pressed = (target as Element).closest('a, button') ?? (target as Element)
    const alike = [...document.querySelectorAll(pressed.localName)].filter((one) => wordsOf(one) === wordsOf(pressed))
    const found = `//${pressed.localName}[normalize-space()="${wordsOf(pressed)}"]`
    window.presses!.push(`(${found})[${alike.indexOf(pressed) + 1}]`)
  }, true)
}

/** Repeats in Safari's engine what was done in Chromium, press by press. */
async function follow({ walker, screen }: Pair, visit: Visit): Promise<void> {
  const presses = await walker.page.evaluate(() => window.presses!.splice(0))
  for (const [key, value] of Object.entries(await valueOf(visit.state, visit))) {
    await store(screen, `state.${key}`, value)
  }
  const address = await addressOf(visit.from?.[0] ?? visit.name, visit)
  // Without a reload, like Chromium, so that both remember the same from the screens before.
  const goesOn = !visit.state && await screen.run('return !!document.querySelector("[data-v-app]")')
  await (goesOn ? screen.run(`(${String(goTo)})(${JSON.stringify(address)})`) : screen.open(address))
  for (const press of presses) await screen.click(press)
}

async function differences({ walker, screen }: Pair): Promise<string[]> {
  const inChromium = await walker.page.evaluate(inSight)
  const here = new Set(await screen.run(`return (${String(inSight)})()`) as string[])
  const flaws = await screen.run(`return (${String(flawsOfLayout)})()`) as string[]
  return [...flaws, ...inChromium.filter((one) => !here.has(one)).map((one) => `not in sight: ${one}`)]
}

/** Runs in the page. Returns its visible texts and pictures: those with a size, in frames with a size. */
function inSight(): string[] {
  const hasSize = ({ width, height }: { width: number; height: number }) => width > 0 && height > 0
  const isCut = (frame: Element | null): boolean => !!frame && (isCut(frame.parentElement)
    || (getComputedStyle(frame).overflow !== 'visible' && !hasSize(frame.getBoundingClientRect())))
  const wordsOf = ({ childNodes }: Element) => [...childNodes].filter(({ nodeType }) => nodeType === Node.TEXT_NODE)
    .map(({ textContent }) => textContent).join(' ').replace(/\s+/g, ' ').trim()

  return [...document.querySelectorAll('body *')].flatMap((element) => {
    const isPicture = element.matches('img, canvas, svg, video')
    const name = isPicture ? [element.localName, ...element.classList].join('.') : wordsOf(element)
    if (!name || element.matches('option, script, style, noscript')) return []
    const isSeen = element.checkVisibility({ visibilityProperty: true }) && hasSize(element.getBoundingClientRect())
    return isSeen && !isCut(element.parentElement) ? [name] : []
  })
}
