import type { IncomingMessage } from 'node:http'
import { expect, it, vi } from 'vitest'
import { addressOf, proxyNotice } from '@/server/platform/address'

it.each([
  [0, '1.1.1.1', '10.0.0.1'],
  [1, undefined, '10.0.0.1'],
  [1, '1.1.1.1, 2.2.2.2:5123', '2.2.2.2'],
  [2, '1.1.1.1, 2.2.2.2, 10.0.0.2', '2.2.2.2'],
  [1, '2001:db8::7:1', '2001:db8:0'],
  [1, '[2001:0DB8:0:FF:1:2:3:4]:443', '2001:db8:0'],
])('Behind %i proxies, a request forwarded for "%s" comes from %s', (proxies, forwarded, address) => {
  const request = { headers: { 'x-forwarded-for': forwarded }, socket: { remoteAddress: '::ffff:10.0.0.1' } }
  expect(addressOf(request as unknown as IncomingMessage, proxies)).toBe(address)
})

it('The operator is told once of a proxy that the settings do not name', () => {
  const told = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const headers = { 'x-forwarded-for': '203.0.113.7' }
  const [unnamed, named] = [proxyNotice(0), proxyNotice(1)]
  unnamed({ headers: {} })
  expect(told).not.toHaveBeenCalled()
  for (const notice of [named, unnamed, unnamed]) notice({ headers })
  expect(told).toHaveBeenCalledOnce()
  told.mockRestore()
})
