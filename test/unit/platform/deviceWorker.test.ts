import { readFileSync } from 'node:fs'
import { runInNewContext } from 'node:vm'
import { expect, it, onTestFinished, vi } from 'vitest'
import { routeTable } from '@/imports/startup/client/routes'

/** The service worker, which chooses its answers by the address alone, before any code of the page runs. */
const worker = readFileSync('public/worker.js', 'utf8')
const ownPages = runInNewContext(`${worker}\nownPages`, { addEventListener() {} }) as RegExp

const ofClients = ['Chat', 'dashboardClient', 'dashboardClientPast']

it('The service worker answers for every screen of a client, and for no screen of anybody else', () => {
  const { clients, loggedIn, ...others } = routeTable
  const addresses = (routes: Record<string, readonly [string, unknown]>, isAnswered: (name: string) => boolean) =>
    Object.entries(routes).map(([name, [path]]) => [path.replace(/:\w+/g, 'Ab-1_'), isAnswered(name)] as const)
  const expected = [
    ['/', true] as const,
    ...addresses(clients, () => true),
    ...addresses(loggedIn, (name) => ofClients.includes(name)),
    ...Object.values(others).flatMap((routes) => addresses(routes, () => false)),
  ]
  expect(expected.map(([path]) => [path, ownPages.test(path)])).toEqual(expected)
})

const page = (text: string) => new Response(text, { headers: { 'content-type': 'text/html; charset=utf-8' } })
const withFiles = (text: string) => page(`<meta name="device-files" content="/assets/device.json">${text}`)

/** Starts the service worker on a device that has stored nothing yet. `answers` come from the network. */
function startWorker(answers: Record<string, Response>) {
  const stored = new Map<string, Map<string, Response>>()
  const caches = {
    keys: async () => [...stored.keys()],
    delete: async (name: string) => stored.delete(name),
    match: async () => page('Contenido bloqueado'),
    async open(name: string) {
      const answers = stored.get(name) ?? new Map<string, Response>()
      stored.set(name, answers)
      return {
        match: async (path: string) => answers.get(path)?.clone(),
        put: async (path: string, answer: Response) => void answers.set(path, answer),
      }
    },
  }
  const clients = { matchAll: async () => [] }
  const fetch = async (path: string) => answers[path]!.clone()
  return runInNewContext(`${worker}\n;({ fetchNewer, newest, keptFile })`, {
    addEventListener() {}, caches, clients, fetch, Date,
  }) as { fetchNewer(): Promise<void>; newest(): Promise<Response | undefined>; keptFile(): Promise<unknown> }
}

it('A page that a network sends in place of a script is neither stored nor used', async () => {
  const { fetchNewer, newest, keptFile } = startWorker({
    '/dashboard-cliente': withFiles(''),
    '/assets/device.json': Response.json(['/assets/index.js']),
    '/assets/index.js': new Response('Contenido bloqueado'),
  })
  await expect(fetchNewer()).rejects.toThrow('/assets/index.js')
  expect(await newest()).toBeUndefined()
  expect(await keptFile()).toBeUndefined()
})

it('A script is stored even if a proxy sends it with another type for JavaScript', async () => {
  const { fetchNewer, newest } = startWorker({
    '/dashboard-cliente': withFiles(''),
    '/assets/device.json': Response.json(['/assets/index.js']),
    '/assets/index.js': new Response('', { headers: { 'content-type': 'application/javascript' } }),
  })
  await fetchNewer()
  expect(await newest()).toBeDefined()
})

it('A device whose clock was ahead still opens the newest version', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const answers = { '/assets/device.json': Response.json([]), '/dashboard-cliente': withFiles('') }
  const { fetchNewer, newest } = startWorker(answers)
  for (const [version, clock] of [['first', '2026-05-02'], ['second', '2026-05-01'], ['third', '2026-05-01T01:00']]) {
    vi.setSystemTime(clock!)
    answers['/dashboard-cliente'] = withFiles(version!)
    await fetchNewer()
    expect(await (await newest())?.text()).toContain(version)
  }
})
