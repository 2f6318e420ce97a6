import { afterAll, expect, it } from 'vitest'
import WebSocket from 'ws'
import { z } from 'zod'
import { tooLong } from '@/both/platform/protocol'
import { methods, publications } from '@/server/declarations'
import { id, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { startTestServer, testPage } from '../support'

let looks = 0
const list = (element: z.ZodType) => z.array(z.unknown().transform((value) => ++looks && value).pipe(element)).max(50)
const lists = method('anyone', [list(id), list(text(5)), list(z.object({ name: text() }))], () => {})
const server = await startTestServer({ declarations: { methods: { ...methods, lists }, publications } })
afterAll(() => server.close())

const named = (count: number) => Array.from({ length: count }, (_, place) => `"field${place}":[]`).join()
const nested = (depth: number) => '['.repeat(depth) + ']'.repeat(depth)

const gone = '["refused",1,"La app se ha actualizado. Recarga la página y vuelve a intentarlo."]'
const invalid = '["refused",1,"No podemos aceptarlo así. Revisa si algo es demasiado largo, o recarga la página."]'

/** Messages of a page, and the answers. After each of them the connection stays open, and the next call is answered. */
const cases: [sent: string, told: string | undefined][] = [
  ['no JSON', undefined],
  ['{}', undefined],
  ['["call"]', undefined],
  ['["call",1', invalid],
  ['["call",1,"toString",[]]', gone],
  ['["call",1,"__proto__",[]]', gone],
  ['["call",1,"login",[]]', invalid],
  // A page of the next version, which sends more arguments.
  ['["call",1,"logout",["more"]]', '["answer",1]'],
  // Numbers that the database would write with hundreds of zeros are refused, but not the result of 0.3 - 0.1 - 0.2.
  ...['5e-324', '1E+308', '1e00300'].map((number): [string, string] =>
    [`["call",1,"logout",[true,${number}]]`, invalid]),
  ['["call",1,"logout",[false,-2.7755575615628914e-17,"1e999"]]', '["answer",1]'],
  [`["call",1,"logout",[true,{${named(2000)}}]]`, '["answer",1]'],
  [`["call",1,"logout",[true,{${named(2001)}}]]`, invalid],
  ['["call",1,"login",[{"$ne":""},{"$ne":""}]]', invalid],
  ['["call",1,"login",["a\\u0000@b.es","secreto"]]', invalid],
  ['["call",1,"resume",["\' OR true --","x"]]', invalid],
  ['["call",1,"resume",["__proto__","x"]]', invalid],
  [`["call",1,"login",[${nested(5000)},""]]`, invalid],
  [`["call",1,"login",["${'x'.repeat(10_000)}","secreto"]]`, invalid],
  [`["call",1,"login",["${'x'.repeat(1_000_000)}","secreto"]]`, `["refused",1,"${tooLong}"]`],
  ['["open",1,"nothing",[]]', '["ready",1,[]]'],
  ['["open",1,"account",[{"a":1}]]', '["ready",1,[]]'],
]

it('Invalid messages are refused with a reason, and do no harm', async () => {
  const socket = new WebSocket(`${server.address.replace(/^http/, 'ws')}/socket`)
  const heard: string[] = []
  socket.on('message', (data: Buffer) => {
    heard.push(...(JSON.parse(data.toString()) as unknown[]).map((one) => JSON.stringify(one)))
  })
  await new Promise((resolve) => socket.once('open', resolve))
  for (const [sent, told] of cases) {
    heard.length = 0
    socket.send(sent)
    socket.send('["ping"]')
    await expect.poll(() => heard, { message: sent.slice(0, 80) }).toContain('["pong"]')
    if (told) await expect.poll(() => heard, { message: sent.slice(0, 80) }).toContain(told)
    else expect(heard, sent).toEqual(['["pong"]'])
  }
  socket.close()
})

const wrong = (value: unknown, count = 20) => Array.from({ length: count }, () => value)

it.each<[string, unknown[], number]>([
  ['an id', [['a', ...wrong('ñ')], [], []], 2],
  ['a text that is too long', [[], ['a', 'a', ...wrong('largo de más')], []], 3],
  ['a text that no database takes', [[], wrong('\0'), []], 1],
  ['a record without its field', [[], [], [{ name: 'a' }, ...wrong({})]], 2],
  ['a list that is too long', [wrong('a', 51), [], []], 0],
])('The check of arguments stops at the first invalid value: %s', async (_, args, looked) => {
  const page = testPage(server)
  looks = 0
  await expect(page.connection.call('lists', args)).rejects.toThrow('No podemos aceptarlo')
  expect(looks).toBe(looked)
  page.close()
})

it('A message that is far too long ends only its own connection', async () => {
  const open = async () => {
    const socket = new WebSocket(`${server.address.replace(/^http/, 'ws')}/socket`)
    await new Promise((resolve) => socket.once('open', resolve))
    return socket
  }
  const [huge, other] = [await open(), await open()]
  const closed = new Promise((resolve) => huge.once('close', resolve))
  huge.send('x'.repeat(9 * 1024 * 1024))
  await closed
  const answer = new Promise((resolve) => other.once('message', (data: Buffer) => resolve(data.toString())))
  other.send('["ping"]')
  expect(await answer).toBe('[["pong"]]')
  other.close()
})

it.each(['https://elsewhere.example', 'null'])('A page of %s cannot use anybody\'s login', async (origin) => {
  const socket = new WebSocket(`${server.address.replace(/^http/, 'ws')}/socket`, { origin })
  const opened = new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  await expect(opened).rejects.toThrow(/401/)
})
