import { fileURLToPath } from 'node:url'
import { firefox } from 'playwright-core'
import { expect, inject, onTestFinished } from 'vitest'
import type { Screen } from './screen'

const starter = fileURLToPath(new URL('startFirefox.mjs', import.meta.url))

export async function openFirefox(address: string, width: number): Promise<Screen> {
  const env = { ...process.env, FIREFOX: inject('engine') }
  const browser = await firefox.launch({ channel: 'moz-firefox', executablePath: starter, env })
  const faults: string[] = []
  onTestFinished(async () => {
    await browser.close()
    expect(faults, 'faults in the page').toEqual([])
  })
  const context = await browser.newContext({
    baseURL: address, viewport: { width, height: 900 }, locale: 'es-ES', timezoneId: 'Europe/Madrid',
  })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  page.on('pageerror', (error) => {
    // Firefox reports this for a file that a page was loading through the service worker when it was left.
    const isLeft = error.message.includes('A ServiceWorker intercepted the request')
    if (!isLeft) faults.push(error.stack ?? error.message)
  })
  const seen = (xpath: string) => page.locator(`xpath=${xpath}`).filter({ visible: true }).first()
  return {
    open: async (path) => void await page.goto(path),
    click: (xpath) => seen(xpath).click(),
    waitFor: (xpath) => seen(xpath).waitFor(),
    type: (text) => page.keyboard.type(text),
    run: (script) => page.evaluate(`(() => { ${script} })()`),
  }
}
