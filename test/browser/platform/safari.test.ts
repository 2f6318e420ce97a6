import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { press } from '../gestures'
import { openAs, openPage } from '../support'

/** Tests what only Safari does, simulated in Chromium. */

const marta = { email: 'marta@cliente.example' }

/** Reloads the page with style sheets in which `known` is replaced by something that the browser ignores. */
async function forget(page: Page, known: string): Promise<void> {
  await page.route('**/*.css', async (route) => {
    // Read from the build, since a request could be cut off by the end of the test.
    const sheet = readFileSync(join('build/page', new URL(route.request().url()).pathname), 'utf8')
    await route.fulfill({ contentType: 'text/css', body: sheet.replaceAll(known, `unknown-${known}`) })
  })
  await page.reload()
}

it('Safari before version 18, which cannot calculate colours, still shows text in a brand colour', async () => {
  const page = await openPage({ path: '/styleResources' })
  await forget(page, 'min(l,')
  const [own, around] = await page.locator('.btn-quiet').first().evaluate((element) =>
    [element, document.body].map((each) => getComputedStyle(each).color))
  expect(own).not.toBe(around)
})

it('A client stays signed in when the browser deletes its storage, until she signs out, offline too', async () => {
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
  // Until this message is shown, the page still tries to load the login page.
  await page.getByText('Sin conexión. Podrás abrir esta pantalla').waitFor()
  // Without its storage, the page cannot tell the server about the sign-out later either.
  await page.evaluate(() => localStorage.clear())
  await page.context().setOffline(false)
  await loadWithNothingStored()
  await page.getByLabel('Contraseña', { exact: true }).waitFor()
})

it('Safari before version 26.2, whose fields do not grow by CSS, still shows a long answer whole', async () => {
  const page = await openAs(marta, { path: '/dashboard-cliente' })
  await page.addInitScript(() => void (CSS.supports = () => false))
  await forget(page, 'field-sizing')
  await page.getByRole('button', { name: 'Completar' }).click()
  const answer = page.locator('textarea').first()
  await answer.fill('Duermo mejor\n'.repeat(20))
  await expect.poll(() => answer.evaluate((area) => area.scrollHeight - area.clientHeight)).toBe(0)
})

it('On an iPhone, where a pressed button gets no focus, the next press closes an explanation too', async () => {
  const page = await openAs({ email: 'laura@vidal.example' }, { path: '/libreria/workouts/new', width: 1280 })
  await page.getByRole('button', { name: /^Añadir Almeja/ }).click()
  await page.getByRole('button', { name: 'Ayuda: Descanso' }).first().dispatchEvent('click')
  await page.getByRole('tooltip').waitFor()
  await page.getByRole('heading', { level: 1 }).click()
  await page.getByRole('tooltip').waitFor({ state: 'hidden' })
})

it('Back from a card page reloads the page before it, which the browser has kept as it was left', async () => {
  const page = await openAs(marta, { path: '/productos-cliente' })
  // After an answer without content, the browser stays in the present document.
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

it('Back shows nothing of a client who has signed out since, although the browser has kept the page', async () => {
  const page = await openAs(marta, { path: '/metricas' })
  await page.getByText('65.8').first().waitFor()
  await expect.poll(() => page.evaluate(() => document.cookie)).toContain('login-half=')
  // A page gets no event for a change that it makes itself, nor for one that is made while the browser keeps it.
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

it('The app opens even if the device\'s database never answers, as while a frozen page blocks it', async () => {
  const page = await openAs(marta, { path: '/robots.txt', expected: /database has failed/ })
  await page.addInitScript(() => void (IDBTransaction.prototype.addEventListener = () => {}))
  await page.goto('/dashboard-cliente')
  await page.getByRole('button', { name: 'Completar' }).waitFor()
})
