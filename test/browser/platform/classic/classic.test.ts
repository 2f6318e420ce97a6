import { readdir, readFile, rm } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestServer } from '../../../server/support'
import { press } from '../../gestures'
import { openPage } from '../../support'
import { buildClassicPage } from './build'

let folder: string
let server: Awaited<ReturnType<typeof startTestServer>>

beforeAll(async () => {
  folder = await buildClassicPage()
  server = await startTestServer({ page: folder })
})

afterAll(async () => {
  await server.close()
  await rm(folder, { recursive: true })
})

/** Opens a page in the classic layout. The style sheets of its themes are missing, which is expected. */
async function open(path: string, width: number): Promise<Page> {
  const page = await openPage({ address: server.address, path, width, expected: /themes\/|404/ })
  await page.locator('.topnavbar').waitFor()
  return page
}

const count = (page: Page, selector: string) => expect.poll(() => page.locator(selector).count())
const unfolded = (page: Page) =>
  expect.poll(() => page.locator('.sidebar .show').evaluateAll((parts) => parts.map(({ id }) => id)))
const stored = (page: Page) => page.evaluate(() => localStorage.getItem('jq-toggleState'))
const group = (page: Page, id: string) => page.locator(`.sidebar a[href="#${id}"]`)

test('The menu opens one part at a time, and floats its lists when collapsed', async () => {
  const page = await open('/classic', 1280)
  await unfolded(page).toEqual(['pages'])
  expect(await page.locator('#pages .active').innerText()).toBe('Register')
  expect(await page.locator('.sidebar').textContent()).not.toContain('sidebar.nav')
  await count(page, '.sidebar a:not([role=button])').toBe(81)
  await group(page, 'forms').click()
  await unfolded(page).toEqual(['forms'])
  await count(page, '.nav-floating').toBe(0)
  await press(page, 'User')
  await unfolded(page).toEqual(['user-block'])
  await press(page, 'User')

  await press(page, 'Collapse menu')
  expect(await stored(page)).toBe('["aside-collapsed"]')
  await group(page, 'charts').hover()
  const floating = page.locator('.nav-floating')
  expect(await floating.locator('li').first().innerText()).toBe('Charts')
  expect(await floating.boundingBox()).toMatchObject({ x: 120, y: (await group(page, 'charts').boundingBox())?.y })
  await group(page, 'extras').hover()
  await expect.poll(() => floating.evaluate(({ style }) => style.bottom)).toBe('0px')
  await page.mouse.move(900, 300)
  await count(page, '.nav-floating, .sidebar-backdrop, .sidebar .open').toBe(0)
})

test('The settings panel switches modes that outlast a reload, and themes that do not', async () => {
  const page = await open('/classic', 1280)
  await press(page, 'Settings')
  for (const name of ['Hover', 'RTL']) await page.getByText(name, { exact: true }).click()
  for (const theme of 'cf') await page.locator(`[data-load-css$="-${theme}.css"]`).click()
  expect(await page.locator('link[href^=themes]').getAttribute('href')).toBe('themes/theme-f.css')
  await page.getByRole('tab', { name: 'Connections' }).click()
  await count(page, '#app-chat img:visible').toBe(6)
  expect(await stored(page)).toBe('["aside-hover"]')

  await page.reload()
  await count(page, '#chk-hover:checked').toBe(1)
  await count(page, '#chk-rtl:checked, #autoloaded-stylesheet, .sidebar .show').toBe(0)
  await group(page, 'maps').click()
  await count(page, '.nav-floating').toBe(1)
  await unfolded(page).toEqual([])
})

test('On a phone the menu, the search and the alerts open and close', async () => {
  const page = await open('/classic-bare', 390)
  await count(page, '.sidebar:visible, .sidebar .active, .offsidebar').toBe(0)
  await press(page, 'Menu')
  await group(page, 'maps').click()
  await count(page, '#maps:visible').toBe(1)
  await page.mouse.click(330, 400)
  await count(page, '.sidebar:visible').toBe(0)
  expect(await stored(page)).toBeNull()

  const ways = [() => page.keyboard.press('Escape'), () => press(page, 'Close'), () => page.mouse.click(9, 400)]
  for (const close of ways) {
    await press(page, 'Search')
    await count(page, '.navbar-form.open input:focus').toBe(1)
    await close()
    await count(page, '.navbar-form.open, input:focus').toBe(0)
  }
  await page.getByTitle('Alerts').click()
  await page.getByText('You have 10 new emails').waitFor()
})

test('Another language is loaded, and texts that it lacks are shown in English', async () => {
  const page = await open('/classic-bare', 1280)
  const texts = { sidebar: { nav: { map: { MAP: 'Cartes' } } } }
  await page.route('**/localize/i18n/fr.json', (route) => route.fulfill({ json: { texts } }))
  await page.evaluate(() => localStorage.setItem('jq-appLang', 'fr'))
  await page.reload()
  await expect.poll(() => group(page, 'maps').innerText()).toBe('Cartes')
  expect(await group(page, 'forms').innerText()).toBe('Forms')
})

test('The page for users contains nothing of the classic layout', async () => {
  const hasIt = async (page: string) => {
    const files = (await readdir(`${page}/assets`)).filter((file) => /\.(js|css)$/.test(file))
    const texts = await Promise.all(files.map((file) => readFile(`${page}/assets/${file}`, 'utf8')))
    return texts.some((text) => /offsidebar|data-search-open|Grid Masonry/.test(text))
  }
  expect([await hasIt(folder), await hasIt('build/page')]).toEqual([true, false])
})
