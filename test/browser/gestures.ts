import type { Locator, Page } from 'playwright-core'

/** What people do and see on any screen, by the words that stand on it. */

export const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true })

export const press = (within: Page | Locator, name: string | RegExp) => button(within, name).click()

/**
 * Phones tell of each tap as of a first one; the second meets what the first has brought under the finger. Both have
 * their time from the start, however long the page is busy with the first.
 */
export const tapTwice = (target: Locator) =>
  target.evaluate(async (element) => {
    element.scrollIntoView({ block: 'center', behavior: 'instant' })
    const { x, y, width, height } = element.getBoundingClientRect()
    const [clientX, clientY] = [x + width / 2, y + height / 2]
    const touch = { clientX, clientY, pointerType: 'touch', bubbles: true, cancelable: true }
    const tap = () => [new PointerEvent('pointerdown', touch), new PointerEvent('click', { ...touch, detail: 1 })]
    for (const events of [tap(), tap()]) {
      const touched = document.elementFromPoint(clientX, clientY)
      for (const event of events) touched?.dispatchEvent(event)
      await Promise.resolve()
    }
  })

export const follow = (page: Page, name: string) => page.getByRole('link', { name, exact: true }).click()

export const sees = (page: Page, text: string) => page.getByText(text).first().waitFor()

export const path = (page: Page) => new URL(page.url()).pathname

export const mayReload = (page: Page) =>
  page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true })))

/** Loads the page anew. From the answered call on it hears nothing more of the server, which still hears the page. */
export async function withFailingLine(page: Page): Promise<() => void> {
  let hears = true
  await page.routeWebSocket('**/socket', (socket) => {
    const line = socket.connectToServer()
    line.onMessage((message) => hears && socket.send(message))
  })
  await page.reload()
  return () => void (hears = false)
}
