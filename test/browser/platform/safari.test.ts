import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { press } from '../gestures'
import { openAs, openPage } from '../support'

/** What Safari does in its own way, played by Chromium. */

const marta = { email: 'marta@cliente.example' }

/** Loads the page anew with style sheets in which this means nothing to the browser. */
async function forget(page: Page, known: string): Promise<void> {
  await page.route('**/*.css', async (route) => {
    // From the build: one that is fetched here can be cut off by the end of its test.
    const sheet = readFileSync(join('build/page', new URL(route.request().url()).pathname), 'utf8')
    await route.fulfill({ contentType: 'text/css', body: sheet.replaceAll(known, `unknown-${known}`) })
  })
  await page.reload()
}

it('What wears the brand keeps a colour before Safari 18, which cannot calculate one from another', async () => {
  const page = await openPage({ path: '/styleResources' })
  await forget(page, 'min(l,')
  const [own, around] = await page.locator('.btn-quiet').first().evaluate((element) =>
    [element, document.body].map((each) => getComputedStyle(each).color))
  expect(own).not.toBe(around)
})

it('A login outlasts all that the browser deletes, until its owner signs out, offline too', async () => {
  const page = await openAs(marta, { path: '/opciones-cliente', expected: /ERR_|fetch|preload/ })
  const half = async () => (await page.context().cookies()).some(({ name }) => name === 'login-half')
  const loadWithNothingStored = async () => {
    await page.evaluate(() => localStorage.clear())
    await page.goto('/opciones-cliente')
  }
  await expect.poll(half).toBe(true)
  await loadWithNothingStored()
  await page.getByText('Marta').first().waitFor()

  await page.context().setOffline(true)
  await press(page, 'Cerrar sesión')
  await expect.poll(half).toBe(false)
  // Before it is told, the page still tries to load the way out anew.
  await page.getByText('Sin conexión. Podrás abrir esta pantalla').waitFor()
  // Nor does the server hear of it later.
  await page.evaluate(() => localStorage.clear())
  await page.context().setOffline(false)
  await loadWithNothingStored()
  await page.getByLabel('Contraseña', { exact: true }).waitFor()
})

it('A long answer is seen whole before Safari 26.2, where a style sheet does not make its field grow', async () => {
  const page = await openAs(marta, { path: '/dashboard-cliente' })
  await page.addInitScript(() => void (CSS.supports = () => false))
  await forget(page, 'field-sizing')
  await page.getByRole('button', { name: 'Completar' }).click()
  const answer = page.locator('textarea').first()
  await answer.fill('Duermo mejor\n'.repeat(20))
  await expect.poll(() => answer.evaluate((area) => area.scrollHeight - area.clientHeight)).toBe(0)
})

it('An explanation goes with the next press also on an iPhone, where a pressed button gets no focus', async () => {
  const page = await openAs({ email: 'laura@vidal.example' }, { path: '/libreria/workouts/new', width: 1280 })
  await page.getByRole('button', { name: /^Añadir Almeja/ }).click()
  await page.getByRole('button', { name: 'Ayuda: Descanso' }).first().dispatchEvent('click')
  await page.getByRole('tooltip').waitFor()
  await page.getByRole('heading', { level: 1 }).click()
  await page.getByRole('tooltip').waitFor({ state: 'hidden' })
})

it('Back from a card page begins the page before anew, which the browser has kept as it was left', async () => {
  const page = await openAs(marta, { path: '/productos-cliente' })
  // An answer without content leaves the document where it is.
  await page.route('**/checkout-pay-addon/**', (route) => route.fulfill({ status: 204 }))
  const left = page.waitForResponse('**/checkout-pay-addon/**')
  await page.getByRole('link', { name: 'Lo quiero' }).first().click()
  await left
  const reloaded = page.waitForEvent('load')
  await page.evaluate(() => void dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })))
  await reloaded
  expect(await page.evaluate(() => performance.getEntriesByType('navigation').map((way) => way.toJSON().type)))
    .toEqual(['reload'])
})

it('Back shows nothing of somebody who has signed out since, though the browser has kept the page', async () => {
  const page = await openAs(marta, { path: '/metricas' })
  await page.getByText('65.8').first().waitFor()
  await expect.poll(() => page.evaluate(() => document.cookie)).toContain('login-half=')
  // A page hears of no change that it makes itself, nor of one that is made while it is kept.
  const shown = await page.evaluate(async () => {
    localStorage.removeItem('korvana-login')
    document.cookie = 'login-half=; Path=/; Max-Age=0'
    dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }))
    await Promise.resolve()
    return document.body.innerText
  })
  expect(shown).not.toContain('65.8')
  await page.waitForURL('**/login-clientes?to=/metricas')
})

it('The app opens though nothing that it asks the device\'s database ever ends, as behind a frozen page', async () => {
  const page = await openAs(marta, { path: '/robots.txt', expected: /database has failed/ })
  await page.addInitScript(() => void (IDBTransaction.prototype.addEventListener = () => {}))
  await page.goto('/dashboard-cliente')
  await page.getByRole('button', { name: 'Completar' }).waitFor()
})
