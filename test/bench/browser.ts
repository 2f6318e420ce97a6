import { setTimeout as pause } from 'node:timers/promises'
import { chromium, type Page } from 'playwright-core'
import type { FromPage } from '@/both/platform/protocol'
import type { Login } from '@/client/platform/connection/serverConnection'
import { findChromium } from '../programs'
import { memberPassword } from '../server/support'
import type { Member } from '../server/team'
import { median } from './figures'

/** Measurements in Chromium. */

export async function startBrowser({ address }: { address: string }) {
  const browser = await chromium.launch({ executablePath: findChromium() })

  /** Opens an empty page with nothing cached, in which the member is signed in. */
  async function newPage(screen: 'phone' | 'desk', member?: Member): Promise<Page> {
    const login = await member?.signIn(member.email, memberPassword)
    const localStorage = login ? [{ name: 'korvana-login', value: JSON.stringify(login) }] : []
    return browser.newPage({
      baseURL: address,
      viewport: screen === 'phone' ? { width: 390, height: 844 } : { width: 1280, height: 900 },
      storageState: { cookies: [], origins: [{ origin: address, localStorage }] },
    })
  }

  /** Measures first visits on a phone: the time until the element shows, and the kilobytes of scripts and styles. */
  async function firstVisits(path: string, selector: string) {
    const times: number[] = []
    let kilobytes = 0
    for (let visit = 0; visit < 5; visit++) {
      const page = await newPage('phone')
      await page.route('https://**', (route) => route.abort())
      times.push(await timeToShow(page, path, selector))
      kilobytes = (await scriptAndStyle(page)).kilobytes
      await page.close()
    }
    return { time: median(times), kilobytes }
  }

  return { newPage, firstVisits, close: () => browser.close() }
}

/** The requests of a page when it opens: files by their paths, and messages to the server. */
export interface Opening {
  files: string[]
  messages: FromPage[]
}

interface Recording {
  screen?: 'phone' | 'desk'
  isBehind?: boolean
}

/**
 * Records what a page requests in a browser that was never used. `isBehind` puts it into the background, where a
 * client's page fetches nothing for later.
 */
export async function recordOpening(
  address: string, login: Login, path: string, { screen = 'phone', isBehind = false }: Recording = {},
): Promise<Opening> {
  const browser = await startBrowser({ address })
  const page = await browser.newPage(screen)
  if (isBehind) await page.addInitScript(() => Object.defineProperty(document, 'hidden', { value: true }))
  await page.goto('/privacy-policy')
  await page.evaluate((kept) => localStorage.setItem('korvana-login', kept), JSON.stringify(login))
  const [files, messages]: [string[], FromPage[]] = [[], []]
  page.context().on('request', (request) => {
    if (request.method() === 'GET' && request.url().startsWith(address)) files.push(new URL(request.url()).pathname)
  })
  page.on('websocket', (socket) =>
    socket.on('framesent', ({ payload }) => messages.push(JSON.parse(String(payload)) as FromPage)))
  await page.goto(path)
  for (let before = -1; before !== files.length + messages.length; await pause(3000)) {
    before = files.length + messages.length
  }
  await browser.close()
  return { files, messages }
}

/** Opens the path, and returns the milliseconds until the page shows the element. */
export async function timeToShow(page: Page, path: string, selector: string): Promise<number> {
  await page.goto(path, { waitUntil: 'commit' })
  const shown = await page.waitForFunction((wanted) => document.querySelector(wanted) && performance.now(), selector)
  return Number(await shown.jsonValue())
}

/** Returns the names and the size of the scripts and styles that the page has fetched, once the network is idle. */
export async function scriptAndStyle(page: Page) {
  await page.waitForLoadState('networkidle')
  return page.evaluate(() => {
    const fetched = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    const files = fetched.filter(({ name }) => /\.(js|css)$/.test(name))
    const bytes = files.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0)
    return { names: files.map(({ name }) => name), kilobytes: bytes / 1000 }
  })
}

/** Returns the milliseconds from a click on the element, or a text typed into it, to the frame with the outcome. */
export const timeToAnswer = (page: Page, action: { on: string; typed?: string; outcome: string }): Promise<number> =>
  page.evaluate(async ({ on, typed, outcome }) => {
    const start = performance.now()
    const element = document.querySelector<HTMLInputElement>(on)!
    if (typed === undefined) {
      element.click()
    } else {
      element.value = typed
      element.dispatchEvent(new Event('input'))
    }
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector(outcome))
    await new Promise((resolve) => setTimeout(resolve))
    return performance.now() - start
  }, action)
