import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { memberPassword } from '../../server/support'
import { press } from '../gestures'
import { browserTeam, signIn } from '../support'

const { client, owner, open } = await browserTeam({}, {
  OPERATOR_NAME: 'Pesas <b>y</b> Más, S.L.',
  OPERATOR_TAX_ID: 'B12345678',
  OPERATOR_ADDRESS: 'Calle Mayor 3, 50001 Zaragoza, España',
  WEBSITE_URL: 'https://pesas.example/',
  INTERCOM: 'abc123',
})

const titled = (page: Page, name: string) => page.getByRole('heading', { level: 1, name, exact: true }).waitFor()

test('A client reads the privacy and cookie policies from his account, and finds his way back', async () => {
  const page = await open(client, '/opciones-cliente')
  await page.getByRole('link', { name: 'Política de privacidad' }).click()
  await titled(page, 'Política de privacidad')
  expect(await page.locator('#footerMobileId').isVisible()).toBe(false)
  // Requests by post go to the registered office, unless the operator names another address.
  expect(await page.locator('article').innerText()).toMatch(/Más, S\.L\.\s+N\.I\.F\. B12345678\s+Calle Mayor 3/)

  // The next screen begins at its top, however far the one before was scrolled.
  await page.evaluate(() => scrollTo({ top: 2000, behavior: 'instant' }))
  await page.getByRole('link', { name: 'Política de Cookies' }).dispatchEvent('click')
  await titled(page, 'Política de Cookies')
  expect(await page.evaluate(() => scrollY)).toBe(0)
  const rows = await page.locator('tbody').evaluateAll((tables) => tables.map((table) => table.childElementCount))
  expect(rows).toEqual([8, 5, 20])
  expect(await page.getByRole('row', { name: 'intercom-id-abc123' }).innerText()).toContain('pesas.example')
  expect(await page.locator('article a[href^="https://"]:not([target])').count()).toBe(10)

  await page.getByRole('button', { name: 'Volver' }).click()
  await titled(page, 'Política de privacidad')
  await page.getByRole('button', { name: 'Volver' }).click()
  await page.locator('#footerMobileId').waitFor()
})

test('A visitor reads the terms, which name the operator and keep the numbers of their clauses', async () => {
  const page = await open(undefined, '/terminos-y-condiciones-cliente')
  await titled(page, 'Términos y condiciones')
  expect(await page.locator('article').innerText()).toContain('Titular: Pesas <b>y</b> Más, S.L.')
  const valuesOf = (selector: string, attribute: string) =>
    page.locator(selector).evaluateAll((all, name) => all.map((one) => one.getAttribute(name)), attribute)
  expect((await valuesOf('ol.clause', 'start')).join(' ')).toBe('1 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15')
  expect(await valuesOf('article a[href]', 'href')).toEqual([
    'https://stripe.com/es/privacy',
    'https://pesas.example/privacy-policy',
    'https://consumer-redress.ec.europa.eu/',
  ])
})

test('A trainer gets the support chat if he agrees to it, and otherwise writes a mail for help', async () => {
  const page = await open(owner, '/opciones-profesional')
  const opensChat = () => page.getByRole('link', { name: 'Ayuda' }).evaluate((link: HTMLElement) =>
    new Promise<boolean>((resolve) => {
      addEventListener('click', (event) => {
        resolve(event.defaultPrevented)
        event.preventDefault()
      }, { once: true })
      link.click()
    }))
  for (const [answer, isAgreed] of [['Rechazar', false], ['Aceptar', true], ['Rechazar', false]] as const) {
    await press(page, answer)
    await expect.poll(() => page.locator('script[src*=intercom]').count()).toBe(Number(isAgreed))
    expect(await opensChat()).toBe(isAgreed)
    await press(page, 'Ajustes de cookies')
  }
})

test('The chat fills the window and does not scroll away under the question about cookies', async () => {
  const page = await open(owner, '/chat', { width: 1280 })
  await page.getByRole('complementary', { name: 'Cookies' }).waitFor()
  await page.getByRole('heading', { name: 'Chats' }).waitFor()
  expect(await page.evaluate(() => document.documentElement.scrollHeight - innerHeight)).toBe(0)
})

test('A client who has signed in is no longer asked about cookies for the support chat, which she lacks', async () => {
  const page = await open(undefined, '/login-clientes')
  const question = page.getByRole('complementary', { name: 'Cookies' })
  await question.waitFor()
  await signIn(page, client.email, memberPassword)
  await page.locator('#footerMobileId').waitFor()
  expect(await question.count()).toBe(0)
})
