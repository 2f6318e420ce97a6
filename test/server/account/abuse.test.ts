import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, afterEach, describe, expect, it, vi } from 'vitest'
import { now } from '@/collections/types'
import { hashPassword, isPasswordOf } from '@/server/account/passwords'
import { lettersToStrangers } from '@/server/account/shared/limits'
import { jobs } from '@/server/declarations'
import { hashToken } from '@/server/platform/tokens'
import { mailsTo } from '../../mails'
import { memberPassword, testMember, type TestPage, testPage, testServer, unique } from '../support'
import { refused } from '../team'

// Spies, so that a test can skip slow hashes, or change a password while it is being checked.
vi.mock('@/server/account/passwords', { spy: true })

/** A server with the real limits, behind one proxy. */
const server = await testServer({ LIMIT_FACTOR: '1', TRUST_PROXY: '1' })
const { db, mail } = server.services
const pages: TestPage[] = []
afterAll(async () => {
  for (const page of pages) page.close()
  await server.close()
})
afterEach(() => void vi.resetAllMocks().restoreAllMocks())

let addresses = 0
const newAddress = () => `203.0.113.${++addresses}`
const newEmail = () => `${unique('ana')}@example.com`

/** Opens a page at `address`. The first entry of the header is the caller's own claim, which must not count. */
function pageAt(address = newAddress()): TestPage {
  pages.push(testPage(server, { 'X-Forwarded-For': `10.0.0.${pages.length % 250}, ${address}` }))
  return pages.at(-1)!
}

async function trainer() {
  const member = await testMember(server, 'professional', 'Laura')
  pages.push(member)
  return member
}

const day = 24 * 60 * 60_000
const stopClock = (at = performance.now()) => vi.spyOn(performance, 'now').mockReturnValue(at)

/** Makes `times` calls at once. Returns how often each outcome occurred: "done", or the reason of a refusal. */
async function outcomes(times: number, call: (index: number) => Promise<unknown>): Promise<Record<string, number>> {
  const counts: Record<string, number> = {}
  await Promise.all(Array.from({ length: times }, async (_, index) => {
    const outcome = await call(index).then(() => 'done', (error: Error) => error.message)
    counts[outcome] = (counts[outcome] ?? 0) + 1
  }))
  return counts
}

const wrong = 'Email o contraseña incorrectos'
const inAMinute = 'Vuelve a intentarlo en un minuto.'

describe('Wrong passwords', () => {
  it('block their account at the same IP address, even for the right password, but not elsewhere', async () => {
    const [{ email }, other, address] = [await trainer(), await trainer(), newAddress()]
    stopClock()
    expect(await outcomes(9, () => pageAt(address).signIn(email, 'incorrecta')))
      .toEqual({ [wrong]: 5, [`Demasiados intentos. ${inAMinute}`]: 4 })
    await expect(pageAt(address).signIn(email, memberPassword)).rejects.toMatchObject(refused('Demasiados intentos'))
    await pageAt(address).signIn(other.email, memberPassword)
    await pageAt().signIn(email, memberPassword)
    stopClock(performance.now() + 60_000)
    await pageAt(address).signIn(email, memberPassword)
  })

  it('are also limited for all accounts together at one IP address, while right ones never count', async () => {
    const [{ email }, address] = [await trainer(), newAddress()]
    stopClock()
    expect(await outcomes(7, () => pageAt(address).signIn(email, memberPassword))).toEqual({ done: 7 })
    const page = pageAt(address)
    // Skips the real hashes, of which hundreds would take too long.
    vi.mocked(isPasswordOf).mockResolvedValue(false)
    expect(await outcomes(340, () => page.signIn(newEmail(), 'entrenar')))
      .toEqual({ [wrong]: 300, [`Demasiados intentos. ${inAMinute}`]: 40 })
  })
})

it.each<[who: string, prepare: () => Promise<(() => Promise<unknown>)[]>, knownDevice?: string]>([
  ['signs in on many known devices at one address', async () => {
    const [{ accountId, email }, address] = [await trainer(), newAddress()]
    const marks = Array.from({ length: 20 }, (_, index) => `marca ${index}`)
    await db.accounts.update(accountId, (account) => void (account.devices = marks.map(hashToken)))
    return marks.map((mark) => () => pageAt(address).call('login', email, memberPassword, mark))
  }],
  ['guesses at many addresses, after a first wrong password', async () => {
    const pages = Array.from({ length: 20 }, () => pageAt())
    const guesses = pages.map((page) => () => page.signIn(newEmail(), 'adivinada').catch(() => {}))
    await Promise.all(guesses.map((guess) => guess()))
    return guesses
  }],
  ['signs up many people at one address', async () => {
    const address = newAddress()
    return Array.from({ length: 20 }, () => () => pageAt(address).call('userSignup', newEmail(), memberPassword))
  }],
  ['signs up many people at many addresses', async () =>
    Array.from({ length: 20 }, () => () => pageAt().call('userSignup', newEmail(), memberPassword))],
  ['guesses at many addresses for the first time (at a known device)', async () =>
    Array.from({ length: 20 }, () => () => pageAt().signIn(newEmail(), 'adivinada').catch(() => {})), 'su móvil'],
])('Others sign in without waiting while somebody %s', async (_, prepare, knownDevice) => {
  const [tries, neighbour, elsewhere] = [await prepare(), await trainer(), pageAt()]
  await elsewhere.call('checkVersion')
  const devices = knownDevice && [hashToken(knownDevice)]
  if (devices) await db.accounts.update(neighbour.accountId, (account) => void (account.devices = devices))
  let count = 0
  const all = tries.map((attempt) => attempt().then(() => count++))
  await Promise.race(all)
  await elsewhere.call('login', neighbour.email, memberPassword, knownDevice)
  // Without turns it would be 19 or 20. On a busy machine a few more answers come while the database works.
  expect(count).toBeLessThan(17)
  await Promise.all(all)
})

describe('Somebody who guesses passwords from many IP addresses', () => {
  const [mark, carrier] = ['la marca del móvil', newAddress()]
  const network = (index: number) => `2001:db8:${index.toString(16)}::1`

  it('is stopped, but the owner can sign in on a known device, even where no tries are left', async () => {
    const { email } = await trainer()
    await pageAt().call('login', email, memberPassword, mark)
    stopClock()
    // Skips the real hashes, of which hundreds would take too long.
    vi.mocked(isPasswordOf).mockResolvedValue(false)
    expect(await outcomes(110, (index) => pageAt(network(index)).signIn(email, 'adivinada')))
      .toMatchObject({ [wrong]: 100 })
    await outcomes(300, () => pageAt(carrier).signIn(newEmail(), 'adivinada'))
    vi.mocked(isPasswordOf).mockResolvedValue(true)
    const newDevice = pageAt()
    await expect(newDevice.call('login', email, memberPassword, 'nuevo'))
      .rejects.toThrow('Si pides una contraseña nueva')
    await pageAt(carrier).call('login', email, memberPassword, mark)

    await newDevice.call('sendResetPwdEmail', email)
    const link = new URL(mailsTo(email, server.folder)[0]!.links[0]!).pathname.split('/').at(-1)!
    await newDevice.call('resetPassword', link, 'la nueva', 'nuevo')
    await newDevice.call('login', email, 'la nueva', 'nuevo')
  })

  it('has one common limit for a whole IPv6 network', async () => {
    stopClock()
    vi.mocked(isPasswordOf).mockResolvedValue(false)
    const guessers = Array.from({ length: 250 }, (_, index) => pageAt(`2001:dba:0:${(index * 0x100).toString(16)}::1`))
    expect(await outcomes(350, (index) => guessers[index % 250]!.signIn(newEmail(), 'adivinada')))
      .toMatchObject({ [wrong]: 300 })
  })
})

describe('A new password ends what the old one had started:', () => {
  it.each<[string, (page: TestPage, email: string) => Promise<unknown>, string]>([
    ['a sign-in under way', (page, email) => page.signIn(email, memberPassword), wrong],
    ['a change under way', (page) => page.call('changePassword', memberPassword, 'del intruso'), 'no es correcta'],
  ])('%s', async (_, begin, reason) => {
    const [member, password] = [await trainer(), await hashPassword('la nueva')]
    vi.mocked(isPasswordOf).mockImplementationOnce(async () => {
      await db.accounts.update(member.accountId, (account) => void (account.password = password))
      return true
    })
    await expect(begin(member, member.email)).rejects.toMatchObject(refused(reason))
    expect(await db.accounts.get(member.accountId)).toMatchObject({ password, logins: { length: 1 } })
  })

  it('a sign-up that was not completed', async () => {
    const [first, owner, email] = [pageAt(), pageAt(), newEmail()]
    await first.call('userSignup', email, 'del intruso')
    await owner.call('sendResetPwdEmail', email)
    const link = new URL(mailsTo(email, server.folder)[0]!.links[0]!)
    await owner.call('resetPassword', link.pathname.split('/').at(-1)!, 'la nueva')
    await expect(first.call('createProfessional', unique('Gym'))).rejects.toMatchObject(refused('Crea primero'))
  })
})

it('Sign-ins whose pages were closed are skipped, so that nobody waits for their hashes', async () => {
  const [{ email }, address] = [await trainer(), newAddress()]
  const gone = Array.from({ length: 5 }, () => pageAt(address))
  vi.mocked(isPasswordOf).mockClear().mockImplementationOnce(async () => {
    const answers = gone.map((page) => page.signIn(email, memberPassword))
    await pause(200)
    for (const page of gone) page.close()
    await Promise.allSettled(answers)
    await pause(50)
    return true
  })
  await pageAt(address).signIn(email, memberPassword)
  await pageAt(address).signIn(email, memberPassword)
  expect(isPasswordOf).toHaveBeenCalledTimes(2)
})

it('A trainer who changes his password stays signed in, even if the connection is lost twice meanwhile', async () => {
  const member = await trainer()
  vi.mocked(isPasswordOf).mockImplementationOnce(async () => {
    for (const times of [1, 2]) {
      member.sockets().at(-1)!.terminate()
      await expect.poll(() => member.sockets().length).toBe(1 + times)
      // Gives the repeated call time to arrive and to queue up.
      await pause(200)
    }
    return true
  })
  await member.call('changePassword', memberPassword, 'la nueva')
  await expect(member.call('fileKey')).resolves.toBeDefined()
})

it('A login lasts as long as it is used, and ends after 90 days without use', async () => {
  const login = await pageAt().signIn((await trainer()).email, memberPassword)
  const holds: boolean[] = []
  for (const days of [89, 89, 91]) {
    const earlier = (at: string) => new Date(Date.parse(at) - days * day).toISOString()
    await db.accounts.update(login.accountId, ({ logins }) => {
      for (const stored of logins) {
        stored.createdAt = earlier(stored.createdAt)
        stored.usedAt &&= earlier(stored.usedAt)
      }
    })
    holds.push(await pageAt().call('resume', login.accountId, login.token))
  }
  expect(holds).toEqual([true, true, false])
})

it('A login in daily use is kept, even if another browser signs in anew every day', async () => {
  const { email } = await trainer()
  const phone = await pageAt().signIn(email, memberPassword)
  const ago = (days: number) => new Date(Date.now() - days * day).toISOString()
  await db.accounts.update(phone.accountId, ({ logins }) => {
    Object.assign(logins.at(-1)!, { createdAt: ago(30), usedAt: ago(0) })
    for (let days = 29; days > 0; days--) logins.push({ hash: `forgotten ${days}`, createdAt: ago(days) })
  })
  await pageAt().signIn(email, memberPassword)
  expect(await pageAt().call('resume', phone.accountId, phone.token)).toBe(true)
})

describe('Mails', () => {
  const invited = (email: string) => ({ email, name: 'Ana', surname: 'Gil', type: 'client' as const })
  function failOnce(): void {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    vi.spyOn(mail, 'send').mockRejectedValueOnce(new Error('no mail server'))
  }

  it('with a reset link are sent once for ten requests, and failures or a wrong clock do not block them', async () => {
    const { email, accountId } = await trainer()
    failOnce()
    await expect(pageAt().call('sendResetPwdEmail', email)).rejects.toMatchObject(refused('El correo no ha salido'))
    const asking = Array.from({ length: 10 }, () => pageAt())
    await Promise.all(asking.map((page) => page.call('checkVersion')))
    expect(await outcomes(10, (index) => asking[index]!.call('sendResetPwdEmail', email))).toMatchObject({ done: 1 })
    expect(mailsTo(email, server.folder)).toHaveLength(1)
    await db.accounts.update(accountId, ({ reset }) => {
      reset!.expiresAt = new Date(Date.parse(reset!.expiresAt) + 3_600_000).toISOString()
    })
    await pageAt().call('sendResetPwdEmail', email)
  })

  it('are never sent to an address with a name around it', async () => {
    await expect(pageAt().call('userSignup', 'a<ana@example.com>', 'entrenar')).rejects.toThrow('Email no válido')
  })

  it('invite a person only ten times, after which her trainer gets the link, and have a limit per team', async () => {
    const [one, other, email] = [await trainer(), await trainer(), newEmail()]
    // From three IP addresses, because this limit is that of the whole team.
    const pages = [pageAt(), pageAt(), pageAt()]
    for (const page of pages) await page.signIn(one.email, memberPassword)
    stopClock()
    failOnce()
    await expect(one.call('addGuest', invited(email))).rejects.toMatchObject(refused('El correo no ha salido'))
    vi.spyOn(mail, 'send').mockResolvedValue()
    const sent = await Promise.all(Array.from({ length: 30 }, () => one.call('addGuest', invited(email))))
    expect(sent.filter(({ isMailed }) => isMailed)).toHaveLength(10)
    expect(await other.call('addGuest', invited(email.toUpperCase())))
      .toEqual({ url: expect.stringContaining('invitation='), isMailed: false })
    expect(await outcomes(280, (index) => pages[index % 3]!.call('addGuest', invited(newEmail()))))
      .toEqual({ 'done': 270, 'Tu equipo ha enviado muchas invitaciones. Vuelve a intentarlo en 5 minutos.': 10 })
  })
})

it('Ten of 30 leads from one visitor are mailed to the trainer immediately, and the rest the next day', async () => {
  const [busy, page] = [await trainer(), pageAt()]
  const emails = Array.from({ length: 30 }, newEmail)
  for (const email of emails) {
    await page.call('saveLead', email, 'Ana', 'Gil', busy.id)
    await server.services.background.finish()
  }
  const mailsToHim = () => mailsTo(busy.email, server.folder)
  await expect.poll(mailsToHim).toHaveLength(10)
  stopClock(performance.now() + day)
  await jobs.tellOfUntoldLeads.run(server.services, new Date())
  await expect.poll(mailsToHim).toHaveLength(11)
  const mails = mailsToHim()
  expect(mails.map(({ subject }) => subject).slice(10)).toEqual(['20 personas esperan una plaza contigo'])
  expect(emails.map((email) => mails.filter(({ body }) => body.includes(email)).length)).toEqual(emails.map(() => 1))
})

it('A client cannot flood his trainer\'s phone or feed, even by changing his name', async () => {
  const busy = await trainer()
  await db.accounts.update(busy.accountId, ({ logins }) => void (logins[0]!.player = 'phone'))
  const client = await testMember(server, 'client', 'Eva', {
    subscriptionData: { professionalId: busy.id, compliance: {} }, evolution: { metrics: [] },
  })
  pages.push(client)
  const rung = vi.spyOn(server.services.push, 'send')
  const payload = { details: '', distance: '', timeHour: '', timeMinute: '', timeSecond: '', calories: '' }
  const run = { clientId: client.id, type: 'registerActivity', title: 'Correr', date: now(), payload } as const
  stopClock()
  for (let index = 0; index < 30; index++) {
    await client.call('updateClientAccount', { _id: client.id, name: `N ${index}`, surname: 'Gil' })
    await client.call('addMessage', 'Hola', busy.id, 'team')
    await client.call('addEventToClient', run)
  }
  await server.services.background.finish()
  expect([rung.mock.calls.length, await db.recentTasks.count({ clientId: client.id })]).toEqual([5, 25])
})

const owner = await trainer()
const file = { name: 'a', type: '', size: 30_000_000 }
const sheet = { visibleAllClients: true, name: 'Dieta', description: '' }

it.each<[what: string, most: number, words: string, call: (page: TestPage) => Promise<unknown>]>([
  ['leads', 300, 'solicitudes', (page) => page.call('saveLead', newEmail(), 'Ana', 'Gil', owner.id)],
  ['questions about e-mail addresses', 1500, 'consultas', (page) => page.call('checkEmailNotExist', newEmail())],
  ['resets', 800, 'muchos correos', (page) => page.call('sendResetPwdEmail', newEmail())],
  ['sign-ups', 600, 'demasiadas cuentas', (page) => page.call('userSignup', owner.email, 'entrenar')],
  ['announced uploads', 100, 'archivos', (page) => page.call('uploadDocument', file, sheet)],
])('The limit for %s applies to one caller, and not to others', async (_, most, words, call) => {
  const [page, neighbour] = [pageAt(), pageAt()]
  for (const each of [page, neighbour]) await each.signIn((await trainer()).email, memberPassword)
  stopClock()
  const limited = async (times: number, caller: TestPage) =>
    Object.entries(await outcomes(times, () => call(caller))).find(([reason]) => reason.includes(words))?.[1] ?? 0
  expect([await limited(most + 50, page), await limited(1, neighbour)]).toEqual([50, 0])
})

it('After mails to hundreds of strangers, an IP address can still sign up accounts, but sends no more', async () => {
  const [greedy, honest] = [newAddress(), newAddress()]
  server.services.limits.add(lettersToStrangers(greedy, 800))
  const emails = await Promise.all([greedy, honest].map(async (address) => {
    const [page, email] = [pageAt(address), newEmail()]
    await page.call('userSignup', email, memberPassword)
    await page.call('createProfessional', unique('gimnasio'))
    await page.signIn(email, memberPassword)
    return email
  }))
  await server.services.background.finish()
  expect(emails.map((email) => mailsTo(email, server.folder).length)).toEqual([0, 1])
})
