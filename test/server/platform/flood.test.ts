import { once } from 'node:events'
import { afterAll, expect, it } from 'vitest'
import WebSocket from 'ws'
import { z } from 'zod'
import { methods, publications } from '@/server/declarations'
import { method } from '@/server/platform/declare'
import { memberPassword, startTestServer, testMember, testPage } from '../support'

let release = () => {}
const taken: number[] = []
const own = {
  slow: method('anyone', [], () => new Promise<void>((resolve) => (release = resolve))),
  take: method('anyone', [z.string()], (_, text) => taken.push(text.length) && text.length),
}
const server = await startTestServer({ declarations: { methods: { ...methods, ...own }, publications } })
const [member, visitor] = [await testMember(server, 'professional', 'Laura'), testPage(server)]
afterAll(async () => {
  member.close()
  visitor.close()
  await server.close()
})

const send = ({ connection }: typeof visitor, bytes: number) => connection.call('take', ['x'.repeat(bytes)])

it('takes long messages only of those who are signed in, and none beyond all measure', async () => {
  expect(await send(visitor, 60_000)).toBe(60_000)
  await expect(send(visitor, 70_000)).rejects.toThrow('demasiado grandes')
  expect(await send(member, 7_000_000)).toBe(7_000_000)
  await expect(send(member, 9_000_000)).rejects.toThrow('demasiado grandes')
})

it('a page keeps its calls until it is signed in, at first and after a lost line', async () => {
  const page = testPage(server)
  const [, first] = await Promise.all([page.signIn(member.email, memberPassword), send(page, 100_000)])
  const line = page.sockets().at(-1)!
  line.terminate()
  await once(line, 'close')
  expect([first, await send(page, 100_000)]).toEqual([100_000, 100_000])
  page.close()
})

it.each([
  ['a visitor', visitor, 60_000, 17],
  ['a member', member, 7_000_000, 2],
])('lets only so many bytes of %s wait behind a slow call', async (_, page, bytes, fitting) => {
  const slow = page.connection.call('slow', [])
  const waiting = Array.from({ length: fitting }, () => send(page, bytes))
  await expect(send(page, bytes)).rejects.toThrow('Demasiadas peticiones')
  release()
  await Promise.all([slow, ...waiting])
  expect(await send(page, bytes)).toBe(bytes)
})

it('does not begin the calls of a socket that has gone', async () => {
  const socket = new WebSocket(`${server.address.replace(/^http/, 'ws')}/socket`)
  await once(socket, 'open')
  taken.length = 0
  socket.send('["call",1,"slow",[]]')
  socket.send('["call",2,"take",["left behind"]]')
  socket.send('["ping"]')
  await once(socket, 'message')
  socket.close()
  await once(socket, 'close')
  release()
  await send(visitor, 1)
  expect(taken).toEqual([1])
})
