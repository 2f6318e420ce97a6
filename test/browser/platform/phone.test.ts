import { afterAll, expect, it } from 'vitest'
import { startTestServer, testPage } from '../../server/support'
import { openPage, signIn } from '../support'

declare global {
  interface Window {
    /** The calls that the page has made to the phone app, and the listeners by which the app can notify the page. */
    shell: { calls: unknown[]; listeners: Record<string, (event?: unknown) => void> }
  }
}

/** Simulates what the phone app adds to the page. */
function installShell(): void {
  const shell: Window['shell'] = { calls: [], listeners: {} }
  const addEventListener = (event: string, listener: () => void) => void (shell.listeners[event] = listener)
  const note = (name: string) => (value: unknown) => void shell.calls.push([name, value])
  const settings: Record<string, string> = { onesignalappid: 'app-of-the-trainer', universallink: 'https://a.example' }
  Object.assign(window, {
    shell,
    Capacitor: {
      isNativePlatform: () => true,
      Plugins: {
        App: { addListener: addEventListener },
        AppSettings: {
          get: async ({ keys }: { keys: string[] }) => Object.fromEntries(keys.map((key) => [key, settings[key]])),
        },
      },
    },
    plugins: {
      OneSignal: {
        Debug: { setLogLevel: note('log'), setAlertLevel: note('alert') },
        initialize: note('initialize'),
        Notifications: { addEventListener, requestPermission: async () => true },
        User: { pushSubscription: { addEventListener, getIdAsync: async () => 'device-1' } },
      },
    },
  })
}

const server = await startTestServer({ page: 'build/page' })
afterAll(() => server.close())

it('The phone app registers the device on the server, and a notification opens the screen that it names', async () => {
  const [email, password] = ['ana@example.com', 'entrenar']
  const signUp = testPage(server)
  await signUp.call('userSignup', email, password)
  await signUp.call('createProfessional', 'Gimnasio')
  signUp.close()
  await server.services.db.professionals.updateAll({}, ({ personalData }) => void (personalData.name = 'Ana'))

  const page = await openPage({ address: server.address, path: '/login' })
  await page.addInitScript(installShell)
  await page.reload()
  await signIn(page, email, password)
  await page.waitForURL('**/completar-perfil-profesional')
  expect(await page.evaluate(() => window.shell.calls))
    .toEqual([['log', 6], ['alert', 0], ['initialize', 'app-of-the-trainer']])
  const players = async () =>
    (await server.services.db.accounts.findOne({ emailKey: email }))?.logins.map(({ player }) => player)
  await expect.poll(players).toEqual(['device-1'])

  const open = (additionalData?: object) =>
    page.evaluate((data) => window.shell.listeners.click!({ notification: { additionalData: data } }), additionalData)
  await open({ flowrouter: { route: 'clientPlanification', params: { clientId: 'somebody' } } })
  await page.waitForURL('**/clientes/somebody/planificacion')
  await open()
  await open({ flowrouter: { route: 'noSuchScreen' } })
  await page.evaluate(() => window.shell.listeners.resume!())
  await page.evaluate(() => window.shell.listeners.appUrlOpen!({ url: 'https://a.example/equipo' }))
  await open({ flowrouter: { route: 'Chat' } })
  await page.waitForURL('**/chat')
  // Neither the link nor the notifications without a screen have led anywhere.
  expect(await page.evaluate(() => history.state.back)).toBe('/clientes/somebody/planificacion')
})
