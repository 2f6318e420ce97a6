import { describe, expect, it } from 'vitest'
import { moveAccount } from '@/server/account/email'
import { proofOf } from '@/server/account/shared/confirmation'
import { lose } from '@/server/payments/orders/closing'
import { transaction } from '@/server/platform/transaction'
import { mailsTo, resetLink } from '../../mails'
import { memberPassword, testServer, unique } from '../support'
import { refused, testTeam } from '../team'

const { server, db, owner, client, newOwner, newClient, visitor, insert } = await testTeam()
const freeAddress = () => `${unique('nuevo')}@example.com`
const mailed = (email: string) => mailsTo(email, server.folder)

const tokenIn = (link: string) => new URL(link).pathname.split('/').at(-1)!

/** Returns the token of the link that was mailed to `email` to confirm it. */
async function proofFor(email: string): Promise<string> {
  await expect.poll(() => mailed(email).length).toBeGreaterThan(0)
  return tokenIn(mailed(email).at(-1)!.links[0]!)
}

it.each([
  ['addEmailClient', 'clients', await newClient('Ana')],
  ['addEmail', 'professionals', owner],
] as const)('%s changes the address of login and record, and cancels a link mailed to the old one', async (...row) => {
  const [method, collection, member] = row
  const email = freeAddress()
  await db.accounts.update(member.accountId, (account) => {
    account.reset = { hash: 'mailed', expiresAt: '2999-01-01T00:00:00.000Z' }
  })

  expect(await member.call('removeEmail', email)).toEqual([{ address: member.email }])
  // Nothing has changed yet, so a connection that is lost between the two calls does no harm.
  await visitor().signIn(member.email, memberPassword)

  await member.call(method, ` ${email} `, memberPassword)
  await visitor().signIn(email.toUpperCase(), memberPassword)
  await expect(visitor().signIn(member.email, memberPassword)).rejects.toMatchObject(refused('incorrectos'))
  expect((await db[collection].get(member.id))?.personalData.email).toBe(email)
  expect((await db.accounts.get(member.accountId))?.reset).toBeUndefined()
})

it('addEmailClient refuses an invalid address, and that of another account', async () => {
  const other = await newClient('Bea')
  const cases = [['', 'no válido'], ['a@b.es, c@d.es', 'no válido'], [other.email.toUpperCase(), 'Ya existe']] as const
  for (const [email, reason] of cases) {
    await expect(client.call('addEmailClient', email, memberPassword)).rejects.toMatchObject(refused(reason))
  }
  // The client's own address is accepted.
  await client.call('addEmailClient', client.email, memberPassword)
  expect((await db.accounts.get(client.accountId))?.email).toBe(client.email)
})

it('If two clients change to the same address at the same moment, only one of them gets it', async () => {
  const [email, both] = [freeAddress(), [await newClient('Eva'), await newClient('Isa')]]
  const outcomes = await Promise.allSettled(both.map((member) => member.call('addEmailClient', email, memberPassword)))
  expect(outcomes.filter(({ status }) => status === 'rejected')).toMatchObject([{ reason: refused('Ya existe') }])
  expect(await db.clients.count({ 'personalData.email': email })).toBe(1)
})

describe('A new address', () => {
  it('needs the password, and the former address is notified', async () => {
    const [member, email] = [await newClient('Ana'), freeAddress()]
    await expect(member.call('addEmailClient', email)).rejects.toMatchObject(refused('tu contraseña'))
    await expect(member.call('addEmailClient', email, 'adivinada')).rejects.toMatchObject(refused('no es correcta'))
    expect((await db.accounts.get(member.accountId))?.email).toBe(member.email)
    await member.call('addEmailClient', email, memberPassword)
    await expect.poll(() => mailed(member.email)).toMatchObject([{ subject: 'Tu cuenta tiene otro email' }])
    expect(mailed(member.email)[0]!.body).not.toContain(email)
  })

  it('gets no link for a new password until it is confirmed: the former address gets it', async () => {
    const [member, email] = [await newClient('Ana'), freeAddress()]
    await member.call('addEmailClient', email, memberPassword)
    const proof = await proofFor(email)
    await expect(visitor().call('confirmEmail', email, proof)).rejects.toMatchObject(refused('Inicia sesión'))
    await visitor().call('sendResetPwdEmail', email)
    expect(mailed(email)).toHaveLength(1)
    await visitor().call('resetPassword', tokenIn(resetLink(member.email, server.folder)), 'la nueva')
    await visitor().signIn(member.email, 'la nueva')

    await member.signIn(member.email, 'la nueva')
    await member.call('addEmailClient', email, 'la nueva')
    await member.call('confirmEmail', email, proof)
    await db.accounts.update(member.accountId, (account) => delete account.reset)
    await visitor().call('sendResetPwdEmail', email)
    expect(resetLink(email, server.folder)).toContain('http')
  })
})

it('A link that confirms the old address does not confirm the new one, even during the change', async () => {
  const [member, victim] = [await newClient('Ana'), freeAddress()]
  await db.accounts.update(member.accountId, (account) => void (account.isUnconfirmed = true))
  const given = proofOf(server.services, member.email)
  const confirming = await transaction(server.services, async (changing) => {
    await moveAccount(changing, member.accountId, (account) =>
      void Object.assign(account, { email: victim, emailKey: victim }))
    const outcome = member.call('confirmEmail', member.email, given).catch((error: unknown) => error)
    await new Promise((resolve) => setTimeout(resolve, 300))
    // In an array, since a returned promise would be awaited before the commit.
    return [outcome]
  })
  expect(await confirming[0]).toMatchObject(refused('ya no es válido'))
  expect(await db.accounts.get(member.accountId)).toMatchObject({ email: victim, isUnconfirmed: true })
})

describe('An address with which a stranger has signed up', () => {
  const stranger = visitor()
  const answers = {
    name: 'evil.com', surname: 'http://evil', birthdate: '1990-05-17', weight: '80', height: '175',
    parq1: 'no', parq2: 'no', parq3: 'no', parq4: 'no', parq5: 'no', parq6: 'no', parq7: 'no',
  } as const

  async function signUp(email: string): Promise<string> {
    await stranger.call('userSignup', email, 'del intruso')
    await stranger.call('createClient', answers, owner.id)
    await stranger.signIn(email, 'del intruso')
    return (await db.clients.findOne({ 'personalData.email': email }))!._id
  }

  it('gets one mail, without any text of the stranger, and none from the team', async () => {
    const email = freeAddress()
    const clientId = await signUp(email)
    await proofFor(email)
    await expect(owner.call('sendPrint', clientId, owner.id, '<p>Compra en evil.com</p>', 'Ganga'))
      .rejects.toMatchObject(refused('no ha confirmado su email'))
    expect(mailed(email)).toHaveLength(1)
    expect(mailed(email)[0]!.body).not.toContain('evil')
  })

  it('can be taken back by its owner, who may sign up with it, while the stranger is signed out', async () => {
    const email = freeAddress()
    const clientId = await signUp(email)
    const proof = await proofFor(email)
    await expect(visitor().call('disownEmail', email, `${proof}x`)).rejects.toMatchObject(refused('ya no es válido'))
    await visitor().call('disownEmail', email, proof)
    await expect(stranger.call('fileKey')).rejects.toMatchObject(refused('No tienes permiso'))
    expect((await db.clients.get(clientId))?.personalData.email).toBe('')

    // Whether it was a typo or an impostor: the trainer enters the right address, and only its owner can sign in.
    const right = freeAddress()
    await owner.call('correctClientEmail', clientId, right)
    await expect(stranger.signIn(right, 'del intruso')).rejects.toMatchObject(refused('incorrectos'))
    await visitor().call('sendResetPwdEmail', right)
    await visitor().call('resetPassword', tokenIn(resetLink(right, server.folder)), 'del cliente')
    await visitor().signIn(right, 'del cliente')
    expect((await db.clients.get(clientId))?.personalData).toMatchObject({ email: right })
    await expect(owner.call('correctClientEmail', clientId, freeAddress()))
      .rejects.toMatchObject(refused('solo él puede'))
    await visitor().call('userSignup', email, 'de su dueña')
  })
})

it.each([
  ['a confirmed', undefined, 'Eva (eva@example.com) pagaba «Bono», por 30 €'],
  ['an unconfirmed', true, 'mientras alguien hacía un pago de 30 €'],
] as const)('The owner of %s address is mailed about an unfinished payment', async (_, isUnconfirmed, told) => {
  const trainer = await newOwner('Vera')
  await db.accounts.update(trainer.accountId, (account) => void Object.assign(account, { isUnconfirmed }))
  const order = await db.orders.insert({
    state: 'open', secretHash: '', teamId: trainer.id, accountId: unique('buyer'), account: '', paymentMethod: '',
    payer: { name: 'Eva', email: 'eva@example.com' }, cents: 3000, createdAt: '2026-01-01T00:00:00.000Z',
    goods: { kind: 'product', id: 'a', name: 'Bono', description: '', price: '30' },
  })
  await lose(server.services, order)
  await expect.poll(() => mailed(trainer.email).map(({ body }) => body.replaceAll(/\s+/g, ' ')))
    .toEqual([expect.stringContaining(told)])
})

it('A trainer who confirms his address gets one mail about all leads that he has missed until then', async () => {
  const trainer = await newOwner('Llena', { paymentsData: { products: [{ id: 'a', name: 'Oro' }] } })
  await db.accounts.update(trainer.accountId, (account) => void (account.isUnconfirmed = true))
  for (const [name, plan] of [['Ana'], ['Eva', { id: 'a' }], ['Eva', { id: 'a' }]] as const) {
    await visitor().call('saveLead', `${name}@example.com`, name, 'Gil', trainer.id, plan)
  }
  for (let count = 0; count < 2; count++) {
    await trainer.call('confirmEmail', trainer.email, proofOf(server.services, trainer.email))
    await server.services.background.finish()
  }
  await expect.poll(() => mailed(trainer.email))
    .toMatchObject([{ subject: '2 personas esperan una plaza contigo' }])
  expect(mailed(trainer.email)[0]!.body.replaceAll(/\s+/g, ' ')).toContain(
    'Ana Gil (Ana@example.com) quería entrenar contigo Eva Gil (Eva@example.com) quería apuntarse a tu plan «Oro»')
})

it('Web addresses and phone numbers are removed from names in mails', async () => {
  const email = freeAddress()
  const trainer = await newOwner('Eva', { personalData: { business: 'GYM 24 LLAMA AL 900 12 34 56' } })
  await trainer.call('addGuest', { email, name: 'evil.com 900-123-456', surname: 'Gil', type: 'client' })
  const { subject, body } = mailed(email)[0]!
  expect(`${subject} ${body.replaceAll(/https?:\S+/g, '')}`).not.toMatch(/evil\.com|900/i)
  expect(subject).toContain('GYM 24')
})

it('Invitations of a trainer with an unconfirmed address show his business name, and nothing else of him', async () => {
  const business = 'Centro de Entrenamiento Personal y Salud Eva'
  const logoId = await insert('Images', { name: 'logo.png', size: 1, type: 'image/png', meta: { type: 'logo' } })
  const trainer = await newOwner('Eva', { personalData: { business, images: { logoId } } })
  const invitation = async () => {
    const email = freeAddress()
    await trainer.call('addGuest', { email, name: 'Paga hoy', surname: 'Gil', type: 'client' })
    const [{ from, subject, body }] = mailed(email) as [ReturnType<typeof mailed>[0]]
    return [subject, from.split(' <')[0], body.includes(logoId), body.includes('Paga')]
  }
  const subject = `${business} te invita a entrenar`
  expect(await invitation()).toEqual([subject, business, true, true])
  await db.accounts.update(trainer.accountId, (account) => void (account.isUnconfirmed = true))
  expect(await invitation()).toEqual([subject, 'Korvana', false, false])
})

it('A trainer cannot invite his own unconfirmed address: the mail would let him lose it', async () => {
  const trainer = await newOwner('Eva')
  const { accountId, email } = trainer
  await db.accounts.update(accountId, (account) => void (account.isUnconfirmed = true))
  await expect(trainer.call('addGuest', { email, name: 'Eva', surname: 'Gil', type: 'client' }))
    .rejects.toMatchObject(refused('el email de tu cuenta'))
  expect(mailed(email)).toEqual([])
})

it('Mails to one person are limited for all senders together, and for all spellings of the address', async () => {
  const limited = await testServer({ LIMIT_FACTOR: '1', MAIL_URL: '' })
  const mail = { to: client.email, subject: 'Hola', text: 'Hola' }
  const account = (await db.accounts.get(client.accountId))!
  const dotted = mail.to.replace(/^./, '$&.')
  await limited.services.db.accounts.insertMissing([
    account, { ...account, _id: 'namesake', email: dotted, emailKey: dotted },
  ])
  const sent = async (letter: object, to: (index: number) => string = () => mail.to) => {
    const sending = Array.from({ length: 70 }, (_, index) =>
      limited.services.mail.send({ ...mail, ...letter, to: to(index) }))
    const all = await Promise.allSettled(sending)
    return all.filter(({ status }) => status === 'fulfilled').length
  }
  expect([await sent({}), await sent({ isFixed: true })]).toEqual([60, 15])
  expect(await sent({ isFixed: true }, (index) => mail.to.replace('@', `+${index}@`))).toBe(15)
  expect(await sent({ isFixed: true }, (index) => mail.to.replace(/@/, `${['.', '"', '..', '."', '""'][index % 5]}@`)))
    .toBe(15)
  // This account is somebody else's, since some mail services distinguish addresses by their dots.
  expect(await sent({}, () => dotted)).toBe(60)
  await limited.close()
})
