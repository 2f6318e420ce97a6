import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import WebSocket from 'ws'
import { outcomeUnknown } from '@/both/platform/protocol'
import { starts } from '@/server/declarations'
import { startTestServer, testMember } from '../support'

// Each test starts a server.
vi.setConfig({ testTimeout: 120_000 })

it('Whoever knocks while the areas are starting is answered when they have', async () => {
  const probe = createServer().listen(0)
  await once(probe, 'listening')
  const { port } = probe.address() as AddressInfo
  await new Promise((closed) => probe.close(closed))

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

it('A call whose answer was lost is not sent again once its login has ended', async () => {
  const server = await startTestServer()
  const laura = await testMember(server, 'professional', 'Laura')
  onTestFinished(() => Promise.resolve(laura.close()).then(server.close))

  const asked = laura.call('settingTagsExercises')
  laura.sockets().at(-1)!.terminate()
  await server.services.db.accounts.update(laura.accountId, (account) => void (account.logins = []))
  // As a visitor it would be refused, though it may have taken effect.
  await expect(asked).rejects.toMatchObject({ reason: outcomeUnknown })
})
