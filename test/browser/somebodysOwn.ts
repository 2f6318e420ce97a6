import type { Locator, Page } from 'playwright-core'
import { expect } from 'vitest'
import { setClock } from '../clock'
import { randomOf } from '../random'

/** Ways in which browsers and networks interfere with a page, by kind. */

const kinds = [
  ['Chrome translates', 'Safari translates'],
  ['keeps nothing'],
  ['refuses sockets', 'mutes sockets'],
  ['large letters'],
  ['sets its clock'],
] as const
type Manner = (typeof kinds)[number][number]

/** Tests of main tasks, which take turns: in every run, each kind of interference occurs in at least one of them. */
const roads = ['studio', 'first client', 'booking', 'diet', 'planning'] as const
type Road = (typeof roads)[number]

/** An interference, or a test that gets one of them in this run. */
export type Interference = Manner | Road

const luck = randomOf('browsers')
const manners = kinds.map((kind) => kind[Math.floor(luck() * kind.length)]!)
const turn = Math.floor(luck() * manners.length)

function mannerOf(own: Interference): Manner {
  const place = roads.findIndex((road) => road === own)
  return place < 0 ? own as Manner : manners[(turn + place) % manners.length]!
}

/** The hour that a wrong clock shows. The day is right: on another day, other plans would be shown. */
const wrongHour = Math.floor(luck() * 24)
/** Steps of two seconds until the device's clock is set right. */
const turnsUntilSet = 1 + Math.floor(luck() * 20)

export const keepsNothing = (own: Interference | undefined): own is Interference =>
  !!own && mannerOf(own) === 'keeps nothing'

/** Opens the path in a browser with this interference. */
export async function openOwn(page: Page, own: Interference, path: string): Promise<void> {
  const manner = mannerOf(own)
  await page.addInitScript(extend)
  if (manner.endsWith('translates')) await page.addInitScript(translate, manner === 'Chrome translates')
  if (manner === 'keeps nothing') await page.addInitScript(keepNothing)
  if (manner === 'sets its clock') {
    const wrong = (wrongHour - new Date().getHours()) * 3_600_000
    await page.addInitScript(setClock, [...Array.from({ length: turnsUntilSet }, () => wrong), 0])
  }
  if (manner === 'large letters') {
    const inspector = await page.context().newCDPSession(page)
    await inspector.send('Page.setFontSizes', { fontSizes: { standard: 32 } })
  }
  if (manner.endsWith('sockets')) await openBarred(page, path, manner === 'refuses sockets')
  else await page.goto(path)
}

/**
 * Opens the path in a network that refuses the page's WebSocket, or opens it and carries nothing. Once the page has
 * said so, the person changes to another network.
 */
async function openBarred(page: Page, path: string, refuses: boolean): Promise<void> {
  let isBarred = true
  await page.routeWebSocket('**/socket', (socket) => {
    if (!isBarred) socket.connectToServer()
    else if (refuses) void socket.close()
  })
  await page.clock.install()
  await page.goto(path)
  const news = page.getByText('Tu red no deja pasar a Korvana')
  const wait = async () => {
    await page.clock.runFor(5000)
    return news.count()
  }
  await expect.poll(wait).toBeGreaterThan(0)
  isBarred = false
  await expect.poll(wait).toBe(0)
}

/** Simulates a browser extension, which adds elements to the page and its forms. */
function extend(): void {
  new MutationObserver(() => {
    for (const parent of document.querySelectorAll(':is(body, form):not(:has(> an-extension))')) {
      parent.append(document.createElement('an-extension'))
    }
  }).observe(document, { childList: true, subtree: true })
}

/**
 * Simulates a translation by the browser. Chrome replaces text nodes by elements, and Safari by other text nodes, a
 * whole paragraph at once.
 */
function translate(isChrome: boolean): void {
  const translated = new WeakSet<Node>()
  const waiting = new Set<Text>()

  const isRead = (text: Text) => text.data.trim() && !translated.has(text)
    && !text.parentElement?.closest('title, script, style, textarea, [translate=no]')

  function find(node: Node): void {
    const texts = document.createTreeWalker(node, NodeFilter.SHOW_TEXT)
    for (let text: Node | null = node; text; text = texts.nextNode()) {
      if (text instanceof Text && isRead(text)) waiting.add(text)
    }
  }

  function replace(): void {
    const standIns = new Map<Node, Node>()
    const places = [...waiting].filter(({ isConnected }) => isConnected)
      .map((text) => ({ text, parent: text.parentNode!, next: text.nextSibling }))
    waiting.clear()
    // In reverse, since the order can be any.
    for (const { text } of places.toReversed()) {
      const standIn = new Text(text.data)
      translated.add(standIn)
      standIns.set(text, standIn)
      // Reports an error if the page changes a text that is no longer shown.
      new MutationObserver(() => {
        const isStale = standIn.isConnected && !text.isConnected
        if (isStale) console.error(`Who translates reads "${standIn.data}" for "${text.data}"`)
      }).observe(text, { characterData: true })
      if (isChrome) {
        const [outer, inner] = [document.createElement('font'), document.createElement('font')]
        inner.append(standIn)
        outer.append(inner)
        text.before(outer)
      }
      text.remove()
    }
    if (isChrome) return
    for (const { text, parent, next } of places.toReversed()) {
      parent.insertBefore(standIns.get(text)!, standIns.get(next!) ?? next)
    }
  }

  new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes) {
      for (const node of type === 'characterData' ? [target] : addedNodes) find(node)
    }
    if (waiting.size) setTimeout(replace, 50)
  }).observe(document, { childList: true, characterData: true, subtree: true })
}

/** True in half of the runs: some password managers fill in fields without any event. */
const isFilledSilently = luck() < 0.5
export function fillIn(field: Locator, text: string): Promise<void> {
  if (!isFilledSilently) return field.fill(text)
  return field.evaluate((input: HTMLInputElement, all) => void (input.value = all.slice(0, input.maxLength)), text)
}

/** Simulates a browser that blocks cookies, and with them all storage. */
function keepNothing(): void {
  function refuse(): never {
    throw new DOMException('The operation is insecure.', 'SecurityError')
  }
  for (const name of ['localStorage', 'sessionStorage']) Object.defineProperty(window, name, { get: refuse })
  Object.defineProperty(Navigator.prototype, 'serviceWorker', { get: refuse })
  Object.defineProperty(Document.prototype, 'cookie', { get: () => '', set() {} })
  Object.assign(window, { BroadcastChannel: refuse })
  IDBFactory.prototype.open = refuse
}
