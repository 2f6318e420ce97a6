import type { Locator, Page } from 'playwright-core'
import { expect } from 'vitest'

/** Helpers for what people do and see on any screen, which find elements by their texts. */

export const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true })

export const press = (within: Page | Locator, name: string | RegExp) => button(within, name).click()

/** Clicks with the mouse, which stays where it is while rows come and go under it. */
export async function clickOn(target: Locator, times: number, pause: number): Promise<void> {
  const { mouse } = target.page()
  await target.hover()
  for (let clickCount = 1; clickCount <= times; clickCount++) {
    await mouse.down({ clickCount })
    await mouse.up({ clickCount })
    await target.page().waitForTimeout(pause)
  }
}

/**
 * Taps like a finger: each tap hits what the one before has brought under it, and counts as a first one, as on phones.
 * By the times of the events, 200 ms lie between two taps, however long the page is busy.
 */
export const tapQuickly = (target: Locator, times = 2) =>
  target.evaluate(async (element, times) => {
    element.scrollIntoView({ block: 'center', behavior: 'instant' })
    const { x, y, width, height } = element.getBoundingClientRect()
    const [clientX, clientY] = [x + width / 2, y + height / 2]
    const touch = { clientX, clientY, pointerType: 'touch', bubbles: true, cancelable: true }
    const start = performance.now()
    for (let tap = 0; tap < times; tap++) {
      const touched = document.elementFromPoint(clientX, clientY)
      const tapped = [new PointerEvent('pointerdown', touch), new PointerEvent('click', { ...touch, detail: 1 })]
      for (const event of tapped) {
        Object.defineProperty(event, 'timeStamp', { value: start + 200 * tap })
        touched?.dispatchEvent(event)
      }
      await Promise.resolve()
    }
  }, times)

export const follow = (page: Page, name: string) => page.getByRole('link', { name, exact: true }).click()

export const sees = (page: Page, text: string) => page.getByText(text).first().waitFor()

const waits = 'está a salvo en este dispositivo'

/**
 * Finds the message after a successful change. A busy machine may need more than two seconds for it: the page then says
 * that the change is waiting.
 */
export const newsOf = (page: Page, success: string): Locator =>
  page.getByText(success).or(page.getByText(waits)).first()

/** Waits until the page reports success and the server has the change. Closes the message, so that the next is seen. */
export async function seeSuccess(page: Page, success: string): Promise<void> {
  const news = newsOf(page, success)
  await news.waitFor()
  await expect.poll(() => onDevice(page, 'calls')).toEqual([])
  await closeMessages(page, success, waits)
  await news.waitFor({ state: 'hidden' })
}

/** Closes the messages that contain one of these texts. */
export const closeMessages = (page: Page, ...texts: string[]) =>
  page.evaluate((texts) => {
    dispatchEvent(new Event('pointerdown'))
    for (const toast of document.querySelectorAll('.toast')) {
      if (texts.some((text) => toast.textContent.includes(text))) toast.querySelector('button')?.click()
    }
  }, texts)

/** Returns a function that tells what a screen reader has read by itself, from the next document on. */
export async function listen(page: Page): Promise<() => Promise<string[]>> {
  await page.addInitScript(() => {
    const heard: string[] = []
    Object.assign(window, { heard })
    new MutationObserver((changes) => {
      const changed = changes.flatMap(({ addedNodes, target }) => (addedNodes.length ? [...addedNodes] : [target]))
      for (const node of changed) {
        const element = node instanceof Element ? node : node.parentElement
        const region = element?.closest('[aria-live], [role=log], [role=status], [role=alert]')
        const isHeard = region && region.ariaLive !== 'off' && !region.closest('[inert]')
        if (isHeard && node.textContent) heard.push(node.textContent)
      }
    }).observe(document, { childList: true, characterData: true, subtree: true })
  })
  return () => page.evaluate(() => Reflect.get(window, 'heard') as string[])
}

export const path = (page: Page) => new URL(page.url()).pathname

export const mayReload = (page: Page) =>
  page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true })))

/**
 * Reloads the page. Once the returned function is called, the page receives nothing more from the server, which still
 * receives everything from the page.
 */
export async function withFailingLine(page: Page): Promise<() => void> {
  let hears = true
  let connected = () => {}
  const connection = new Promise<void>((resolve) => (connected = resolve))
  await page.routeWebSocket('**/socket', (socket) => {
    const line = socket.connectToServer()
    line.onMessage((message) => {
      if (hears) socket.send(message)
      connected()
    })
  })
  await page.reload()
  // A client's page opens from her device, also before it is connected.
  await connection
  return () => void (hears = false)
}

/** Ends the page as a phone does, without any event. */
export async function crash(page: Page): Promise<void> {
  const inspector = await page.context().newCDPSession(page)
  const ended = new Promise((resolve) => page.once('crash', resolve))
  void inspector.send('Page.crash').catch(() => {})
  await ended
}

/** Returns what pages have left on the device, in one of the stores of their database. */
export const onDevice = <Value>(page: Page, store: 'calls' | 'drafts' | 'feeds' | 'files') =>
  page.evaluate(async (store) => {
    const finished = <Result>(request: IDBRequest<Result>) => new Promise<Result>((resolve, reject) => {
      request.addEventListener('success', () => resolve(request.result))
      request.addEventListener('error', () => reject(request.error))
    })
    const database = await finished(indexedDB.open('korvana'))
    const stored = database.transaction(store).objectStore(store)
    const [keys, values] = await Promise.all([finished(stored.getAllKeys()), finished(stored.getAll())])
    database.close()
    return keys.map((key, index): [string, unknown] => [String(key), values[index]])
  }, store).catch((error: Error) => {
    // A browser that blocks cookies has no database.
    if (!error.message.includes('SecurityError')) throw error
    return []
  }) as Promise<[key: string, value: Value][]>

/** Waits until a draft with this text is on the device, which takes a moment after the last key. */
export const keptDraft = (page: Page, text: string): Promise<void> =>
  expect.poll(async () => JSON.stringify(await onDevice(page, 'drafts'))).toContain(text)

/** Returns to the page at this time, as if it had stayed open until then. */
export async function comeBackAt(page: Page, time: Date): Promise<void> {
  await page.clock.setFixedTime(time)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
}
