import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, expect, it, vi } from 'vitest'
import { jobs } from '@/server/declarations'
import { DatabaseLost } from '@/server/platform/database/engines/database'
import { Requester, resume } from '@/server/platform/limits/work'
import { openMailer } from '@/server/platform/mail/mailer'
import { transaction } from '@/server/platform/transaction'
import { freePort } from '../../freePort'
import { type Answering, startMailServer } from '../../mailServer'
import { testServer } from '../support'
import { longAgo, refused, testTeam } from '../team'

const letters: string[] = []
let lines = 0
let slowness = 0
/** The mail server accepts what it is told, but answers only once this is resolved. */
let silence = Promise.resolve()
let speak = () => {}
const hush = () => void (silence = new Promise((goOn) => (speak = goOn)))
/** True while the mail server accepts a mail, but breaks the connection instead of confirming it. */
let breaksOff = false

/** The mail server does not know "nadie", and breaks the connection when it reads "insoportable". */
const manners: Answering = async (said, usual) => {
  const isLetter = said.endsWith('\r\n.\r\n')
  if (!said) lines++
  if (isLetter) letters.push(said)
  await silence
  await pause(slowness)
  if (said.includes('insoportable') || (isLetter && breaksOff)) return undefined
  return said.startsWith('RCPT') && said.includes('nadie') ? '550 No such user' : usual
}
/** The port of the mail server, which is started only later. */
const port = await freePort()
let close = () => {}

const { server: { services, folder }, db, client, newClient, insert, settled } =
  await testTeam({}, () => testServer({ MAIL_URL: `smtp://127.0.0.1:${port}` }))
afterAll(() => close())

const send = (to: string, subject: string) =>
  transaction(services, (context) =>
    context.afterAnswer(() => context.mail.send({ to, subject, text: subject })))

const lettersTo = (to: string) =>
  letters.filter((letter) => letter.includes(`To: ${to}`)).map((letter) => /^Subject: (.*)$/m.exec(letter)?.[1])

async function sendDue(): Promise<void> {
  await db.mails.updateAll({}, (mail) => void (mail.dueAt = mail.createdAt))
  await jobs.sendWaitingMails.run(services, new Date())
}

it('If a mail fails for which somebody is waiting, he is told, and one line is logged', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  await expect(client.call('sendResetPwdEmail', client.email)).rejects.toMatchObject(refused('El correo no ha salido'))
  expect(told.mock.calls).toEqual([[expect.stringMatching(`para ${client.email} no ha salido: .*ECONNREFUSED.*$`)]])
})

it('A background mail is stored until the mail server is back, and logged if it fails for good', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const stranger = await newClient('nadie')
  // An error in our own code is not retried, since it would only occur again.
  vi.spyOn(services.mail, 'send').mockRejectedValueOnce(new TypeError('to is undefined'))
  await send(client.email, 'Fallida')
  await settled()
  await send('sinconfirmar@example.com', 'Rechazada')
  await send(client.email, 'Recibo')
  await send(stranger.email, 'Bienvenida')
  await settled()
  expect(await db.mails.count({})).toBe(2)
  expect(told.mock.calls.flat().join()).toContain('«Rechazada» para sinconfirmar@example.com')
  await db.mails.updateAll({}, (mail) => void (mail.dueAt = mail.createdAt))

  await jobs.sendWaitingMails.run(services, new Date())
  expect(await db.mails.count({})).toBe(2)
  close = (await startMailServer(folder, manners, port)).close
  told.mockClear()
  await Promise.all([1, 2].map(() => jobs.sendWaitingMails.run(services, new Date())))
  expect(letters).toEqual([expect.stringMatching(/^Subject: Recibo/m)])
  expect(await db.mails.count({})).toBe(0)
  expect(told.mock.calls.flat()).toEqual([expect.stringContaining(`«Bienvenida» para ${stranger.email}`)])
})

it('If the mail server does not confirm a mail, its link works, and background mails are sent once more', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  letters.length = 0
  breaksOff = true
  await client.call('sendResetPwdEmail', client.email)
  expect(await db.accounts.get(client.accountId)).toHaveProperty('reset')

  await send(client.email, 'Recibo')
  await settled()
  expect(await db.mails.count({})).toBe(1)
  await sendDue()
  await sendDue()
  breaksOff = false
  const [, ...copies] = letters.map((letter) => /^Message-ID: <\w+@korvana.example>$/m.exec(letter)?.[0])
  expect(copies).toEqual([expect.any(String), copies[0]])
})

it('A stored mail is not lost if the connection breaks when it is sent for the first time', async () => {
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

it('A mail is sent once, even if the database has stored it, but its answer was lost', async () => {
  letters.length = 0
  const { hold } = services.database
  vi.spyOn(services.database, 'hold').mockImplementationOnce(async () => {
    const { query, release } = await hold()
    const answer = async (sql: string, values?: unknown[]) => {
      const rows = await query<never>(sql, values)
      if (sql === 'COMMIT') throw new DatabaseLost()
      return rows
    }
    return { query: answer, release }
  })
  await send(client.email, 'Recibo')
  await settled()
  await sendDue()
  expect(letters).toHaveLength(1)
})

it('A mail at which the mail server breaks the connection does not delay others', async () => {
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

it('Background mails are stored before they are sent, and one person gets them in their order', async () => {
  const { email } = await newClient('Eva')
  letters.length = 0
  hush()
  await transaction(services, (context) =>
    context.afterAnswer(async () => {
      for (const to of [email, client.email]) await context.mail.send({ to, subject: 'A las cinco', text: 'Hoy' })
    }))
  await expect.poll(() => db.mails.count({})).toBe(2)
  await send(client.email, 'A las seis')
  await expect.poll(() => db.mails.count({})).toBe(3)
  speak()
  await settled()
  expect(lettersTo(client.email)).toEqual(['A las cinco', 'A las seis'])
  expect(letters).toHaveLength(3)
})

it('A restart does not wait for the mail server, and leaves unsent mails to the next process', async () => {
  const closing = new AbortController()
  const ending = { ...services, closing: closing.signal }
  letters.length = lines = 0
  hush()
  const isServerThere = openMailer(services.settings, ending).isServerThere()
  await expect.poll(() => lines).toBe(1)
  closing.abort()
  expect(await isServerThere).toBe(false)
  speak()

  await transaction(ending, (context) =>
    context.afterAnswer(() => context.mail.send({ to: client.email, subject: 'Clase', text: 'Hoy' })))
  await settled()
  expect(letters).toEqual([])
  await sendDue()
  expect(letters).toHaveLength(1)
})

it('Delayed mails are sent in order and with their original date, but first those needed to sign in', async () => {
  letters.length = 0
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  const written = [['Sesión cancelada', 1, 3], ['Tienes una sesión', 2, 1], ['Confirma tu email', 0, 1, true]] as const
  for (const [subject, age, dueFor, isFixed] of written) {
    const letter = { to: client.email, subject, text: 'Hoy', isFixed }
    await db.mails.insert({ letter, createdAt: hoursAgo(age), dueAt: hoursAgo(dueFor) })
  }
  await jobs.sendWaitingMails.run(services, new Date())
  // Spam filters object to any other form of the date.
  const ages = letters.map((letter) => Date.now() - Date.parse(/^Date: (\w+, \d+ \w+ .*)$/m.exec(letter)?.[1] ?? ''))
  expect(ages.map((age) => Math.round(age / 3_600_000))).toEqual([0, 2, 1])
})

it('Mails to many people at once do not delay the mail of somebody else', async () => {
  const other = await newClient('Eva')
  letters.length = 0
  slowness = 20
  await resume({ name: 'page', requester: new Requester('203.0.113.1') })
  await Promise.all(Array.from({ length: 100 }, async (_, number) => {
    const email = `clase${number}@example.com`
    await insert('accounts', { email, emailKey: email, roles: ['client'], logins: [], createdAt: longAgo })
    await send(email, 'Clase')
  }))
  await expect.poll(() => letters.length).toBeGreaterThan(0)
  await expect(other.call('sendResetPwdEmail', other.email)).resolves.toBeUndefined()
  expect(letters.length).toBeLessThan(100)
  await expect.poll(() => letters.length).toBe(101)
})
