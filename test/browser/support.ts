import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { expect, inject } from 'vitest'
import type { Login } from '@/client/platform/connection/serverConnection'
import { brought } from '../later'
import { memberPassword, startTestServer, testPage } from '../server/support'
import { type TeamFields, testTeam } from '../server/team'
import { fillIn, keepsNothing, openOwn, type Own } from './somebodysOwn'

interface Look {
  /** Of the window; a phone's unless given. */
  width?: number
  height?: number
  path?: string
  /** Of a server of the test's own; the demonstration's unless given. */
  address?: string
  /** Faults that the test is about. */
  expected?: RegExp
  /** What the page finds stored, as after a sign-in. */
  login?: Login
  /** The device keeps the app from some seconds after a client has opened it. That doubles what her page costs. */
  kept?: boolean
  /** The page stays open for the following tests of the file. */
  lasting?: boolean
  /** The browser is somebody's own, and behaves as people's do. */
  own?: Own
  /** For what is about movement. Elsewhere nothing moves: that takes a quarter less of the machine. */
  moving?: boolean
}

/** What browsers say of a connection that is gone, for `expected`. */
export const lineFaults = /ERR_|fetch|CLOSING or CLOSED/

/** Where the demonstration is served. */
export const demo = (await brought(inject('demo'))).toString()
/** Of the same site, where logins are stored, but without the app. */
export const besideApp = '/favicon.png'
/** Everybody's in the demonstration, whose people are in server/demo/people.ts. */
export const password = inject('password')

const browserArguments = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
  // There is none, and a stand-in for it costs more than drawing without.
  '--disable-gpu',
  // A microphone that beeps, and somebody who allows its use.
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  // Pages reach nothing but this machine.
  '--no-proxy-server',
  // Whose certificates nobody has signed.
  '--ignore-certificate-errors',
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1',
]

let browser: Promise<Browser> | undefined
let faults: string[] = []
const lastingContexts = new WeakSet<BrowserContext>()

// One for each file: in a common one they would all wait for its one main thread.
const openBrowser = () => browser ??= chromium.launch({ executablePath: inject('chromium'), args: browserArguments })

export async function closeBrowser(): Promise<void> {
  const closing = browser
  browser = undefined
  await (await closing)?.close()
}

/** Whatever goes wrong in a page fails its test. */
export async function endPages(): Promise<void> {
  const contexts = (await browser)?.contexts() ?? []
  await Promise.all(contexts.filter((context) => !lastingContexts.has(context)).map((context) => context.close()))
  const found = faults
  faults = []
  expect(found, 'faults in the page').toEqual([])
}

/** Opens the page as somebody new: with nothing stored, unless a login is given. */
export async function openPage(
  { width = 390, height = 844, path = '/', address = demo, expected, login, kept, lasting, moving, own }: Look = {},
): Promise<Page> {
  const context = await (await openBrowser()).newContext({
    baseURL: address,
    viewport: { width, height },
    hasTouch: width < 768,
    locale: 'es-ES',
    timezoneId: 'Europe/Madrid',
    reducedMotion: moving ? 'no-preference' : 'reduce',
    serviceWorkers: kept ? 'allow' : 'block',
  })
  if (lasting) lastingContexts.add(context)
  // For a busy machine. What holds is found at once.
  context.setDefaultTimeout(60_000)
  const page = await context.newPage()

  const fault = (text: string, url = address) => {
    // Other sites, such as those of videos, are out of reach here.
    if (url.startsWith(address) && !expected?.test(text + url.slice(address.length))) faults.push(text)
  }
  page.on('pageerror', (error) => fault(error.stack || `${error.name}: ${error.message}`))
  page.on('console', (message) => {
    // Such as a value that it cannot copy: the page works on, and keeps less.
    const isFault = message.type() === 'error' || (!keepsNothing(own) && message.text().includes('database has failed'))
    if (isFault) fault(message.text(), message.location().url || address)
  })
  page.on('requestfailed', (request) => {
    // What the page gave up on its own, by going elsewhere.
    const aborted = request.failure()?.errorText === 'net::ERR_ABORTED'
    if (!aborted) fault(`${request.failure()?.errorText} ${request.url()}`, request.url())
  })
  page.on('response', (response) => {
    if (response.status() >= 400) fault(`${response.status()} ${response.url()}`, response.url())
  })
  // `storageState` would store it too, but opens a page of its own for that.
  const storing = login && await page.addInitScript(storeLogin, login)
  await (own ? openOwn(page, own, path) : page.goto(path))
  await storing?.dispose()
  return page
}

function storeLogin(login: Login): void {
  if (window === top) localStorage.setItem('korvana-login', JSON.stringify(login))
}

/** On either login page. */
export async function signIn(page: Page, email: string, secret: string): Promise<void> {
  await fillIn(page.getByLabel('Nombre de usuario o email'), email)
  await fillIn(page.getByLabel('Contraseña', { exact: true }), secret)
  await page.getByRole('button', { name: 'Iniciar Sesión' }).click()
}

/** A login without the login page, which has tests of its own. */
async function loginAt(address: string, email: string, secret: string): Promise<Login> {
  const line = testPage({ address })
  try {
    return await line.signIn(email, secret)
  } finally {
    line.close()
  }
}

/** Opens a page as a member whom the test has made on its own server, or without an address as one of the demo. */
export async function openAs({ email }: { email: string }, look: Look = {}): Promise<Page> {
  const secret = look.address ? memberPassword : password
  if (keepsNothing(look.own)) {
    const page = await openPage(look)
    await signIn(page, email, secret)
    return page
  }
  return openPage({ ...look, login: await loginAt(look.address ?? demo, email, secret) })
}

/** A `testTeam` on a server with the built page: `const { db, owner, open } = await browserTeam()` at a file's top. */
export async function browserTeam(given?: TeamFields, environment?: Record<string, string>) {
  const team = await testTeam(given, () => startTestServer({ page: 'build/page' }, environment))
  const { address } = team.server
  return {
    ...team,
    /** Opens the path as this member, or as a visitor. */
    open: (member: { email: string } | undefined, path: string, look: Look = {}) =>
      member ? openAs(member, { ...look, address, path }) : openPage({ ...look, address, path }),
  }
}
