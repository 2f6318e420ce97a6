import { readFileSync } from 'node:fs'
import { runInNewContext } from 'node:vm'
import { expect, it } from 'vitest'
import { routeTable } from '@/imports/startup/client/routes'

/** The worker answers by address, before any code of the page runs. */
const worker = readFileSync('public/worker.js', 'utf8')
const ownPages = runInNewContext(`${worker}\nownPages`, { addEventListener() {} }) as RegExp

const ofClients = ['Chat', 'dashboardClient', 'dashboardClientPast']

it('the device answers for every screen of a client, and for none of anybody else', () => {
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
