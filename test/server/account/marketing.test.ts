import type { ServerResponse } from 'node:http'
import { beforeEach, expect, it, vi } from 'vitest'
import { syncContacts } from '@/server/account/marketing/activeCampaign'
import { syncMarketing } from '@/server/account/marketing/sync'
import { testMember, testServer } from '../support'
import { refused, testTeam } from '../team'
import { marketingStandIn } from './marketing'

const [service, other] = [await marketingStandIn(), await marketingStandIn()]
const { server, owner, stranger, absentClient } = await testTeam(
  { client: { personalData: { name: 'MARTA', surname: 'GIL', email: 'marta@example.com' } } },
  () => testServer({ ACTIVECAMPAIGN_HOSTS: `${service.address} ${other.address}` }),
)
const person = (name: string) =>
  ({ personalData: { name, surname: 'Gil', email: `${name.toLowerCase()}@example.com` } })
await absentClient('Nuria', [], person('Nuria'))
await absentClient('Ida', [], { ...person('Ida'), subscriptionData: { archived: true } })
await absentClient('Olga', [], person('Olga'), stranger)
await owner.call('insertActiveCampaign', `${service.address}/`, ' clave-de-laura ')

const sync = () => owner.call('intergationActiveCampaign', owner.id)
const contact = (name: string) =>
  ({ contact: { email: person(name).personalData.email, firstName: name, lastName: 'Gil' } })

beforeEach(() => {
  for (const standIn of [service, other]) {
    standIn.requests.length = 0
    standIn.answer = standIn.accept
  }
})

it('All clients of the team are sent, at most five a second, even if the sync is started twice', async () => {
  expect(await Promise.all([sync(), sync()])).toEqual([{ declined: [] }, { declined: [] }])

  const { requests } = service
  expect(requests.map(({ line, key }) => `${line} ${key}`))
    .toEqual(Array(4).fill('POST /api/3/contact/sync clave-de-laura'))
  expect(requests.slice(0, 2).map(({ body }) => body))
    .toEqual(expect.arrayContaining([contact('Marta'), contact('Nuria')]))
  expect(Math.min(...requests.slice(1).map(({ at }, index) => at - requests[index]!.at))).toBeGreaterThanOrEqual(199)
})

it('The sync waits as long as the service asks for, and continues after a contact that was declined', async () => {
  const answers = [429, 422, 200]
  service.answer = (response) => response.writeHead(answers.shift()!, { 'retry-after': '2' }).end()
  const { declined } = await sync()

  const [first, again] = service.requests
  expect(again!.body).toEqual(first!.body)
  expect(again!.at - first!.at).toBeGreaterThanOrEqual(2000)
  expect(first!.body).toMatchObject({ contact: { email: declined.join() } })
  expect(answers).toEqual([])
})

it.each<[string, (response: ServerResponse) => unknown]>([
  ['no acepta tu clave', (response) => response.writeHead(403).end()],
  ['no responde', (response) => response.destroy()],
  ['no responde', (response) => response.writeHead(503).end()],
  ['no admite más datos', (response) => response.writeHead(429, { 'retry-after': '86400' }).end()],
  ['no reconoce la URL', (response) => response.writeHead(307, { location: other.address }).end()],
])('The trainer is told why the sync has failed: %s', async (reason, answer) => {
  service.answer = answer
  await expect(sync()).rejects.toMatchObject(refused(reason))
  expect([service.requests.length, other.requests.length]).toEqual([1, 0])
})

it('At night, an account that does not answer delays no other one, and is logged without its key', async () => {
  await stranger.call('insertActiveCampaign', other.address, 'clave-ajena')
  const hanging: ServerResponse[] = []
  service.answer = other.answer = (response) => hanging.push(response)
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})

  const night = syncMarketing.run(server.services, new Date())
  await expect.poll(() => hanging.length).toBe(2)
  for (const response of hanging) {
    if (response.req.headers['api-token'] === 'clave-ajena') other.accept(response)
    else response.destroy()
  }
  await night

  expect(other.requests.map(({ body }) => body)).toEqual([contact('Olga')])
  expect(logged.mock.calls).toEqual([[`ActiveCampaign de ${owner.id}:`, expect.stringContaining('no responde')]])
  logged.mockRestore()
})

it('The nightly sync ends before the next night, however long the service lets it wait', async () => {
  const clock = vi.spyOn(performance, 'now')
  const began = performance.now()
  service.answer = (response) => {
    clock.mockReturnValue(began + service.requests.length * 8 * 3_600_000)
    service.accept(response)
  }
  const contacts = Array.from({ length: 9 }, () => ({ email: 'marta@example.com' }))
  const run = syncContacts({ address: service.address, key: 'clave' }, contacts, new AbortController().signal)
  await expect(run.finally(() => clock.mockRestore())).rejects.toMatchObject(refused('no admite más datos'))
  expect(service.requests.length).toBe(3)
})

// Has to be the last test: servers may share a database, and the studio that it creates stays there.
it('A server can be closed while a sync is waiting', async () => {
  const closing = await testServer({ ACTIVECAMPAIGN_HOSTS: service.address })
  const { id, call, close } = await testMember(closing, 'professional', 'Pilar')
  await testMember(closing, 'client', 'Rosa', { subscriptionData: { professionalId: id } })
  await call('insertActiveCampaign', service.address, 'clave')
  service.answer = (response) => response.writeHead(429, { 'retry-after': '300' }).end()
  const syncing = call('intergationActiveCampaign').catch((error: unknown) => error)
  await expect.poll(() => service.requests.length).toBe(1)
  await closing.close()
  expect(await syncing).toMatchObject(refused('reinicia'))
  close()
})
