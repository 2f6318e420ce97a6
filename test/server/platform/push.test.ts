import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import { openPush } from '@/server/platform/push'

/** The push service, and how many messages it had to deal with at once. */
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

it('Messages ring phones by the push service, which names the screen to open', async () => {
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

it('The longest message rings too, whatever it is written in', async () => {
  const { push, received } = await standIn()
  const long = `a${'💪'.repeat(4999)}`
  push.send(['phone'], { heading: long, text: long, route: 'Chat' })
  await expect.poll(() => received.length).toBe(1)
  const sent = JSON.stringify(received[0])
  expect(Buffer.byteLength(sent)).toBeLessThan(4096)
  expect(sent).toContain('"a💪')
})

it('A notice for all clients of a large studio reaches the service bit by bit, and holds up no message', async () => {
  const { push, received, atOnce } = await standIn()
  const notice = { heading: '', text: '', route: 'Chat' } as const
  for (let phone = 0; phone < 300; phone++) push.send([`${phone}`], { ...notice, isOneOfMany: true })
  push.send(['single'], notice)
  await expect.poll(() => received.length).toBe(301)
  expect(atOnce.most).toBeLessThanOrEqual(10)
  expect(received.findIndex((each) => JSON.stringify(each).includes('single'))).toBeLessThan(30)
})

it('After an outage nothing rings that is no longer true, and the rest only for as long as it is', async () => {
  const { push, received } = await standIn()
  const send = (text: string, hours?: number) => push.send(['phone'], { heading: '', text, route: 'Chat', hours })
  for (let waiting = 0; waiting < 10; waiting++) send('Mensaje')
  send('Hoy', 1)
  send('Confirma tu pago', 3)
  send('Mensaje')
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 3_600_000)
  onTestFinished(() => clock.mockRestore())
  await expect.poll(() => received.length).toBe(12)
  // They go out at once, and either may arrive first.
  const late = received.slice(10).map((each) => JSON.stringify((each as [string, object])[1])).sort()
  expect(late).toEqual([expect.stringMatching(/Confirma tu pago.*"ttl":3600/), expect.stringContaining('Mensaje')])
})
