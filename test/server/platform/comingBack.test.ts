import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { once } from 'node:events'
import { createServer, Socket } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import WebSocket from 'ws'
import { outcomeUnknown } from '@/both/platform/protocol'
import { starts } from '@/server/declarations'
import { afterNewConnections } from '@/server/platform/connection/door'
import { DatabaseLost } from '@/server/platform/database/engines/database'
import { freePort } from '../../freePort'
import { startTestServer, testMember } from '../support'

it('A page that connects while the server is starting is answered once it has started', async () => {
  const port = await freePort()
  const happened: unknown[] = []
  starts.splice(0, Infinity, async () => {
    const socket = new WebSocket(`ws://localhost:${port}/socket`)
    void once(socket, 'open').then(() => happened.push('open'))
    await pause(300)
    happened.push('started')
  })
  const server = await startTestServer({ idle: false }, { PORT: String(port) })
  onTestFinished(server.close)
  await expect.poll(() => happened).toEqual(['started', 'open'])
})

it('A call whose answer was lost is not repeated once its login has ended', async () => {
  const server = await startTestServer()
  const laura = await testMember(server, 'professional', 'Laura')
  onTestFinished(() => Promise.resolve(laura.close()).then(server.close))

  const asked = laura.call('settingTagsExercises')
  laura.sockets().at(-1)!.terminate()
  await server.services.db.accounts.update(laura.accountId, (account) => void (account.logins = []))
  // Repeated without the login it would be refused, although it may have taken effect.
  await expect(asked).rejects.toMatchObject({ reason: outcomeUnknown })
})

it('A page stays connected while its lists cannot be read again, and then gets all missed changes', async () => {
  const server = await startTestServer()
  const laura = await testMember(server, 'professional', 'Laura')
  onTestFinished(() => Promise.resolve(laura.close()).then(server.close))
  await laura.subscribe('professionalProfile', laura.accountId)

  const { database, changes } = server.services
  const outage = vi.spyOn(database, 'query').mockRejectedValue(new DatabaseLost('Gone'))
  changes.reload()
  await pause(300)
  outage.mockRestore()
  // A change of which no process is notified.
  await database.query(`UPDATE professionals SET version = 9, doc = jsonb_set(doc, '{personalData,name}', '"Eva"')`)
  const name = () => laura.cache.collection('professionals').get(laura.id)?.personalData.name
  await expect.poll(name).toBe('Eva')
  expect(laura.sockets()).toHaveLength(1)
})

it('When many pages reconnect at once, all are accepted before the first one is served', async () => {
  const server = await startTestServer()
  onTestFinished(server.close)
  let entered = 0
  const count = () => void entered++
  subscribe('net.server.socket', count)
  onTestFinished(() => void unsubscribe('net.server.socket', count))
  const address = `ws://127.0.0.1:${new URL(server.address).port}/socket`
  const crowd = Array.from({ length: 200 }, () => new WebSocket(address))
  await Promise.race(crowd.map((socket) => once(socket, 'open')))
  expect(entered).toBe(200)
  await Promise.all(crowd.map((socket) => socket.readyState === WebSocket.OPEN || once(socket, 'open')))
  for (const socket of crowd) socket.terminate()
})

it('An endless stream of new connections delays other pages for at most two seconds a minute', async () => {
  let time = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 10))
  const server = createServer()
  const allAreIn = afterNewConnections(server)
  const knock = () => void server.emit('connection', new Socket())
  let knocking = setImmediate(function again() {
    knock()
    knocking = setImmediate(again)
  })
  onTestFinished(() => {
    clearImmediate(knocking)
    clock.mockRestore()
  })
  const wait = async () => {
    const begin = time
    await allAreIn()
    return Math.round((time - begin) / 1000)
  }
  const waits = [await wait(), await wait(), await wait()]
  time += 60_000
  expect([...waits, await wait()]).toEqual([2, 0, 0, 2])
})
