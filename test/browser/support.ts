import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, inject } from 'vitest'
import { memberPassword } from '../server/support'

interface Look {
  /** Of the window; a phone's unless given. */
  width?: number
  height?: number
  path?: string
  /** Of a server of the test's own; the demonstration's unless given. */
  address?: string
  /** Faults that the test is about. */
  expected?: RegExp
}

const demo = inject('address')
/** Everybody's in the demonstration, whose people are in server/demo/people.ts. */
export const password = inject('password')

let browser: Browser
let faults: string[] = []

beforeAll(async () => {
  browser = await chromium.connect(inject('chromium'))
})
afterAll(() => browser.close())

/** Whatever goes wrong in a page fails its test. */
afterEach(async () => {
  await Promise.all(browser.contexts().map((context) => context.close()))
  const found = faults
  faults = []
  expect(found, 'faults in the page').toEqual([])
})

/** Opens the page as somebody new: with no login and nothing stored. */
export async function openPage(
  { width = 390, height = 844, path = '/', address = demo, expected }: Look = {},
): Promise<Page> {
  const context = await browser.newContext({
    baseURL: address,
    viewport: { width, height },
    hasTouch: width < 768,
    locale: 'es-ES',
    timezoneId: 'Europe/Madrid',
  })
  context.setDefaultTimeout(10_000)
  const page = await context.newPage()

  const fault = (text: string, url = address) => {
    // Other sites, such as those of videos, are out of reach here.
    if (url.startsWith(address) && !expected?.test(text)) faults.push(text)
  }
  page.on('pageerror', (error) => fault(error.stack ?? error.message))
  page.on('console', (message) => {
    if (message.type() === 'error') fault(message.text(), message.location().url || address)
  })
  page.on('requestfailed', (request) => {
    // What the page gave up on its own, by going elsewhere.
    const aborted = request.failure()?.errorText === 'net::ERR_ABORTED'
    if (!aborted) fault(`${request.failure()?.errorText} ${request.url()}`, request.url())
  })
  page.on('response', (response) => {
    if (response.status() >= 400) fault(`${response.status()} ${response.url()}`, response.url())
  })
  await page.goto(path)
  return page
}

/** On either login page. */
export async function signIn(page: Page, email: string, secret: string): Promise<void> {
  await page.getByLabel('Nombre de usuario o email').fill(email)
  await page.getByLabel('Contraseña', { exact: true }).fill(secret)
  await page.getByRole('button', { name: 'Iniciar Sesión' }).click()
}

/** Opens a page as a member whom the test has made on its own server. */
export async function openAs({ email }: { email: string }, { path = '/', ...look }: Look): Promise<Page> {
  const page = await openPage({ ...look, path: '/login' })
  await signIn(page, email, memberPassword)
  await page.waitForURL((url) => url.pathname !== '/login')
  await page.goto(path)
  return page
}
