import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import { openPush } from '@/server/platform/push'

/** Starts a stand-in for the push service. `atOnce` counts the messages that it handles at the same moment. */
async function standIn() {
  const received: unknown[] = []
  const atOnce = { now: 0, most: 0 }
  const service = createServer((request, response) => {
    atOnce.most = Math.max(atOnce.most, ++atOnce.now)
    let body = ''
    request.on('data', (part: Buffer) => (body += part.toString()))
    request.on('end', () => {
      received.push([request.headers.authorization, JSON.parse(body)])
      void pause(20).then(() => {
        atOnce.now--
        response.end()
      })
    })
  })
  await new Promise<void>((resolve) => void service.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void service.close())
  const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  return { push: openPush({ PUSH_APP_ID: 'app', PUSH_KEY: 'clave' }, address), received, atOnce }
}

it('A chat message is sent to the push service, with the screen that the phone has to open', async () => {
  const { push, received } = await standIn()
  push.send(['phone'], { heading: '💬Ana', text: 'Hola', route: 'Chat', hours: 2 })
  const notice = {
    app_id: 'app',
    include_subscription_ids: ['phone'],
    headings: { en: '💬Ana' },
    data: { flowrouter: { route: 'Chat' } },
    ttl: 7200,
  }
  await expect.poll(() => received).toMatchObject([['Key clave', notice]])
})

it('The longest notification is shortened to fit into the push service\'s 4 KB, even if it is all emojis', async () => {
  const { push, received } = await standIn()
  const long = `a${'💪'.repeat(4999)}`
  push.send(['phone'], { heading: long, text: long, route: 'Chat' })
  await expect.poll(() => received.length).toBe(1)
  const sent = JSON.stringify(received[0])
  expect(Buffer.byteLength(sent)).toBeLessThan(4096)
  expect(sent).toContain('"a💪')
})

it('A notification for all clients of a large studio is sent bit by bit, and does not delay others', async () => {
  const { push, received, atOnce } = await standIn()
  const notice = { heading: '', text: '', route: 'Chat' } as const
  for (let phone = 0; phone < 300; phone++) push.send([`${phone}`], { ...notice, isOneOfMany: true })
  push.send(['single'], notice)
  await expect.poll(() => received.length).toBe(301)
  expect(atOnce.most).toBeLessThanOrEqual(10)
  expect(received.findIndex((each) => JSON.stringify(each).includes('single'))).toBeLessThan(30)
})

it('After an outage, expired notifications are dropped, and the others keep only the rest of their time', async () => {
  const { push, received } = await standIn()
  const send = (text: string, hours?: number) => push.send(['phone'], { heading: '', text, route: 'Chat', hours })
  for (let waiting = 0; waiting < 10; waiting++) send('Mensaje')
  send('Hoy', 1)
  send('Confirma tu pago', 3)
  send('Mensaje')
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 3_600_000)
  onTestFinished(() => clock.mockRestore())
  await expect.poll(() => received.length).toBe(12)
  // Sorted, since both are sent at once, and either may arrive first.
  const late = received.slice(10).map((each) => JSON.stringify((each as [string, object])[1])).sort()
  expect(late).toEqual([expect.stringMatching(/Confirma tu pago.*"ttl":3600/), expect.stringContaining('Mensaje')])
})
