import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it } from 'vitest'
import { openPush } from '@/server/platform/push'

it('Messages ring phones by the push service, which names the screen to open', async () => {
  const received: unknown[] = []
  const service = createServer((request, response) => {
    let body = ''
    request.on('data', (part: Buffer) => (body += part.toString()))
    request.on('end', () => {
      received.push([request.headers.authorization, JSON.parse(body)])
      response.end()
    })
  })
  await new Promise<void>((resolve) => void service.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  const push = openPush({ PUSH_APP_ID: 'app', PUSH_KEY: 'clave' }, address)
  push.send(['phone'], { heading: '💬Ana', text: 'Hola', route: 'Chat' })
  const notice = {
    app_id: 'app',
    include_subscription_ids: ['phone'],
    headings: { en: '💬Ana' },
    data: { flowrouter: { route: 'Chat' } },
  }
  await expect.poll(() => received).toMatchObject([['Key clave', notice]])
  service.close()
})
