import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { expect, inject } from 'vitest'
import type { Login } from '@/client/platform/connection/serverConnection'
import { provided } from '../later'
import { memberPassword, startTestServer, testPage } from '../server/support'
import { type TeamFields, testTeam } from '../server/team'
import { fillIn, type Interference, keepsNothing, openOwn } from './somebodysOwn'

interface Look {
  /** Pixels of the window. A phone's by default. */
  width?: number
  height?: number
  path?: string
  /** The address of the test's own server. The demonstration's by default. */
  address?: string
  /** Errors in the page that the test is about. */
  expected?: RegExp
  /** A login that the page finds stored, as after a sign-in. */
  login?: Login
  /** True if the device stores the app, some seconds after a client has opened it. This doubles what her page costs. */
  kept?: boolean
  /** True if the page stays open for the next tests of the file. */
  lasting?: boolean
  /** A browser or a network that interferes with the page, as those of some people do. */
  own?: Interference
  /** True for tests of animations. Elsewhere there are none, which takes a quarter less of the machine. */
  moving?: boolean
}

/** Errors that browsers report when a connection is lost, for `expected`. */
export const lineFaults = /ERR_|fetch|CLOSING or CLOSED/

/** The address of the demonstration. */
export const demo = (await provided(inject('demo'))).toString()
/** An address of the same site, with its stored login, but without the app. */
export const besideApp = '/favicon.png'
/** The password of everybody in the demonstration, whose people are in `server/demo/people.ts`. */
export const password = inject('password')

const browserArguments = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
  // There is no GPU here, and simulating one costs more than rendering without.
  '--disable-gpu',
  // A simulated microphone that beeps, and the permission to use it.
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  // Pages reach nothing but this machine.
  '--no-proxy-server',
  // The tests create their own certificates, which no authority has signed.
  '--ignore-certificate-errors',
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1',
]

let browser: Promise<Browser> | undefined
let faults: string[] = []
const lastingContexts = new WeakSet<BrowserContext>()

// One browser for each test file: in a common one they would all wait for its one main thread.
const openBrowser = () => browser ??= chromium.launch({ executablePath: inject('chromium'), args: browserArguments })

export async function closeBrowser(): Promise<void> {
  const closing = browser
  browser = undefined
  await (await closing)?.close()
}

/** Closes the pages of a test. Any error in one of them fails the test. */
export async function endPages(): Promise<void> {
  const contexts = (await browser)?.contexts() ?? []
  await Promise.all(contexts.filter((context) => !lastingContexts.has(context)).map((context) => context.close()))
  const found = faults
  faults = []
  expect(found, 'faults in the page').toEqual([])
}

/** Opens the page for a new person, with nothing stored except `login`. */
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
  // Enough for a busy machine. Most conditions hold at once.
  context.setDefaultTimeout(60_000)
  const page = await context.newPage()

  const fault = (text: string, url = address) => {
    // Other sites, such as those of videos, are out of reach here.
    if (url.startsWith(address) && !expected?.test(text + url.slice(address.length))) faults.push(text)
  }
  page.on('pageerror', (error) => fault(error.stack || `${error.name}: ${error.message}`))
  page.on('console', (message) => {
    // A value that cannot be stored is only a warning, since the page works on. Here it counts as a fault.
    const isFault = message.type() === 'error' || (!keepsNothing(own) && message.text().includes('database has failed'))
    if (isFault) fault(message.text(), message.location().url || address)
  })
  page.on('requestfailed', (request) => {
    // The page has cancelled these requests itself, by going elsewhere.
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

/** Signs in on either login page. */
export async function signIn(page: Page, email: string, secret: string): Promise<void> {
  await fillIn(page.getByLabel('Nombre de usuario o email'), email)
  await fillIn(page.getByLabel('Contraseña', { exact: true }), secret)
  await page.getByRole('button', { name: 'Iniciar Sesión' }).click()
}

/** Signs in without the login page, which has its own tests. */
async function loginAt(address: string, email: string, secret: string): Promise<Login> {
  const line = testPage({ address })
  try {
    return await line.signIn(email, secret)
  } finally {
    line.close()
  }
}

/** Opens a page as a member that the test has created on its own server, or without `address` as one of the demo. */
export async function openAs({ email }: { email: string }, look: Look = {}): Promise<Page> {
  const secret = look.address ? memberPassword : password
  if (keepsNothing(look.own)) {
    const page = await openPage(look)
    await signIn(page, email, secret)
    return page
  }
  return openPage({ ...look, login: await loginAt(look.address ?? demo, email, secret) })
}

/** Creates a `testTeam` on a server with the built page: `const { db, owner, open } = await browserTeam()`. */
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
