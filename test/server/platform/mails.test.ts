import { once } from 'node:events'
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net'
import { afterAll, expect, it, vi } from 'vitest'
import { jobs } from '@/server/declarations'
import { goOn, Requester } from '@/server/platform/limits/work'
import { openMailer } from '@/server/platform/mail/mailer'
import { transaction } from '@/server/platform/transaction'
import { testServer } from '../support'
import { refused, testTeam } from '../team'

/** A mail server that is away at first. It takes every letter but those to whoever it does not know or cannot bear. */
const letters: string[] = []
const sockets = new Set<Socket>()
/** Mail servers turn away whoever comes with more. */
const mostSockets = 50
let slowness = 0
/** It takes a letter, and breaks the line instead of saying so. */
let breaksOff = false
const mailServer = createServer((socket) => {
  let letter: string | undefined
  sockets.add(socket.once('close', () => sockets.delete(socket)))
  if (sockets.size > mostSockets) return void socket.end('421 Too many connections\r\n')
  socket.write('220 mail.example\r\n')
  socket.on('data', (data) => {
    const said = data.toString()
    if (letter !== undefined) {
      letter += said
      if (!letter.endsWith('\r\n.\r\n')) return
      letters.push(letter)
      letter = undefined
      if (breaksOff) return void socket.destroy()
    }
    if (said.includes('insoportable')) return void socket.destroy()
    if (said.startsWith('DATA')) letter = ''
    const isUnknown = said.startsWith('RCPT') && said.includes('nadie')
    const answer = isUnknown ? '550 No such user' : letter === '' ? '354 Go on' : '250 Fine'
    setTimeout(() => socket.write(`${answer}\r\n`), slowness)
  })
})
const open = async (server: Server, port = 0) => {
  await once(server.listen(port, '127.0.0.1'), 'listening')
  return (server.address() as AddressInfo).port
}
const port = await open(mailServer)
await new Promise((resolve) => mailServer.close(resolve))

const { server: { services }, db, client, newClient } =
  await testTeam({}, () => testServer({ MAIL_URL: `smtp://127.0.0.1:${port}` }))
afterAll(() => void mailServer.close())

const send = (to: string, subject: string) =>
  transaction(services, (context) =>
    context.afterAnswer(() => context.mail.send({ to, subject, text: subject })))

async function sendDue(): Promise<void> {
  await db.mails.updateAll({}, (mail) => void (mail.dueAt = mail.createdAt))
  await jobs.sendWaitingMails.run(services, new Date())
}

it('Whoever waits for a mail that does not go is told so, and the operator in one line', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  await expect(client.call('sendResetPwdEmail', client.email)).rejects.toMatchObject(refused('El correo no ha salido'))
  expect(told.mock.calls).toEqual([[expect.stringMatching(`para ${client.email} no ha salido: .*ECONNREFUSED.*$`)]])
})

it('A mail that nobody waits for outlasts its server, and one that fails for good is told', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const stranger = await newClient('nadie')
  // A fault of our own would only come again.
  vi.spyOn(services.mail, 'send').mockRejectedValueOnce(new TypeError('to is undefined'))
  await send(client.email, 'Fallida')
  await send('sinconfirmar@example.com', 'Rechazada')
  await send(client.email, 'Recibo')
  await send(stranger.email, 'Bienvenida')
  await expect.poll(() => db.mails.count({})).toBe(2)
  await expect.poll(() => told.mock.calls.flat().join()).toContain('«Rechazada» para sinconfirmar@example.com')
  await db.mails.updateAll({}, (mail) => void (mail.dueAt = mail.createdAt))

  await jobs.sendWaitingMails.run(services, new Date())
  expect(await db.mails.count({})).toBe(2)
  await open(mailServer, port)
  told.mockClear()
  await Promise.all([1, 2].map(() => jobs.sendWaitingMails.run(services, new Date())))
  expect(letters).toEqual([expect.stringMatching(/^Subject: Recibo/m)])
  expect(await db.mails.count({})).toBe(0)
  expect(told.mock.calls.flat()).toEqual([expect.stringContaining(`«Bienvenida» para ${stranger.email}`)])
})

it('Where nobody knows whether a letter has arrived, its link works, and others come twice at most', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  letters.length = 0
  breaksOff = true
  await client.call('sendResetPwdEmail', client.email)
  expect(await db.accounts.get(client.accountId)).toHaveProperty('reset')

  await send(client.email, 'Recibo')
  await expect.poll(() => db.mails.count({})).toBe(1)
  await sendDue()
  await sendDue()
  breaksOff = false
  const [, ...copies] = letters.map((letter) => /^Message-ID: <\w+@korvana.example>$/m.exec(letter)?.[0])
  expect(copies).toEqual([expect.any(String), copies[0]])
})

it('A letter that has waited is not lost where the first sending breaks off', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const createdAt = new Date().toISOString()
  await db.mails.insert({ letter: { to: client.email, subject: 'Clase', text: 'Hoy' }, createdAt, dueAt: createdAt })
  letters.length = 0
  breaksOff = true
  await sendDue()
  breaksOff = false
  await sendDue()
  expect(letters).toHaveLength(2)
  expect(await db.mails.count({})).toBe(0)
})

it('A letter that the mail server cannot bear holds up no others', async () => {
  const { email } = await newClient('insoportable')
  letters.length = 0
  for (const [to, age] of [[email, 2000], [client.email, 1000]] as const) {
    const createdAt = new Date(Date.now() - age).toISOString()
    await db.mails.insert({ letter: { to, subject: 'Clase', text: 'Hoy' }, createdAt, dueAt: createdAt })
  }
  await sendDue()
  expect(letters).toHaveLength(1)
  await db.mails.removeAll({})
})

it('A restart keeps the mails that have not begun to go, for the next process to send', async () => {
  const ending = { ...services, closing: AbortSignal.abort() }
  letters.length = 0
  await transaction({ ...ending, mail: openMailer(services.settings, ending) }, (context) =>
    context.afterAnswer(() => context.mail.send({ to: client.email, subject: 'Clase', text: 'Hoy' })))
  await expect.poll(() => db.mails.count({})).toBe(1)
  expect(letters).toEqual([])
  await sendDue()
  expect(letters).toHaveLength(1)
})

it('Mails that have waited come as they were written, with that date, but first those that let people in', async () => {
  letters.length = 0
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  const written = [['Sesión cancelada', 1, 3], ['Tienes una sesión', 2, 1], ['Confirma tu email', 0, 1, true]] as const
  for (const [subject, age, dueFor, isFixed] of written) {
    const letter = { to: client.email, subject, text: 'Hoy', isFixed }
    await db.mails.insert({ letter, createdAt: hoursAgo(age), dueAt: hoursAgo(dueFor) })
  }
  // The newest overtakes none of them.
  await send(client.email, 'Tienes otra sesión')
  await expect.poll(() => db.mails.count({})).toBe(4)
  await jobs.sendWaitingMails.run(services, new Date())
  // Spam filters mind any other form.
  const ages = letters.map((letter) => Date.now() - Date.parse(/^Date: (\w+, \d+ \w+ .*)$/m.exec(letter)?.[1] ?? ''))
  expect(ages.map((age) => Math.round(age / 3_600_000))).toEqual([0, 2, 1, 0])
})

it('Whoever has mails sent to many at once leaves the mail server time for others', async () => {
  const other = await newClient('Eva')
  letters.length = 0
  slowness = 20
  await goOn({ name: 'page', requester: new Requester('203.0.113.1') })
  await Promise.all(Array.from({ length: 100 }, (_, number) => send(client.email, `Clase ${number}`)))
  await expect.poll(() => letters.length).toBeGreaterThan(0)
  await expect(other.call('sendResetPwdEmail', other.email)).resolves.toBeUndefined()
  expect(letters.length).toBeLessThan(100)
  await expect.poll(() => letters.length).toBe(101)
})
