import { afterAll, describe, expect, it, vi } from 'vitest'
import { isPasswordOf } from '@/server/account/passwords'
import { mailsTo, resetLink } from '../../mails'
import { type TestPage, testPage, testServer, unique } from '../support'

const password = 'entrenar'
const pages: TestPage[] = []
const server = await testServer()
afterAll(async () => {
  pages.forEach((page) => page.close())
  await server.close()
})

function openPage(): TestPage {
  const page = testPage(server)
  pages.push(page)
  return page
}

const newEmail = () => `${unique('ana')}@example.com`
const accountOf = (email: string) => server.services.db.accounts.findOne({ emailKey: email.toLowerCase() })
const refused = (reason: string) => ({ reason: expect.stringContaining(reason) as string })

/** Opens a page, and signs in a new trainer on it. */
async function trainer(email = newEmail()): Promise<TestPage> {
  const page = openPage()
  await page.call('userSignup', email, password)
  await page.call('createProfessional', unique('Gimnasio'))
  await page.signIn(email, password)
  return page
}

describe('A login', () => {
  it('ignores upper and lower case in the address, and survives a lost connection until the sign-out', async () => {
    const email = newEmail()
    await trainer(email)
    const page = openPage()
    await page.signIn(` ${email.toUpperCase()} `, password)
    const logins = async () => (await accountOf(email))?.logins.length
    const before = (await logins()) ?? 0
    page.sockets().at(-1)!.terminate()
    await page.subscribe('account')
    expect(page.cache.collection('accounts').findOne()).toMatchObject({ email, roles: ['professional'] })

    await page.call('logout')
    expect(page.cache.collection('accounts').findOne()).toBeUndefined()
    expect(await logins()).toBe(before - 1)
  })

  it('ends when the password is changed on another device', async () => {
    const email = newEmail()
    const [here, elsewhere] = [await trainer(email), openPage()]
    await elsewhere.signIn(email, password)
    await elsewhere.subscribe('account')

    await expect(here.call('changePassword', 'incorrecta', 'otra clave'))
      .rejects.toMatchObject(refused('actual no es correcta'))
    await expect(here.call('changePassword', password, 'con_raya')).rejects.toMatchObject(refused('aceptarlo así'))
    await here.call('changePassword', password, 'otra clave')
    await expect(elsewhere.call('fileKey')).rejects.toMatchObject(refused('No tienes permiso'))
    expect(elsewhere.cache.collection('accounts').findOne()).toBeUndefined()
    await expect(here.call('fileKey')).resolves.toBeDefined()
    await expect(elsewhere.signIn(email, password)).rejects.toMatchObject(refused('incorrectos'))
    await elsewhere.signIn(email, 'otra clave')
  })

  it('leaves no subscription behind if its page is closed before the answer', async () => {
    const email = newEmail()
    await trainer(email)
    const followed = () => server.services.changes.watchers('accounts').size
    const before = followed()
    const page = openPage()
    await page.subscribe('account')
    vi.mocked(isPasswordOf).mockImplementationOnce(async () => {
      page.close()
      await new Promise((resolve) => setTimeout(resolve, 10))
      return true
    })
    await expect(page.signIn(email, password)).rejects.toMatchObject(refused('conexión'))
    await expect.poll(async () => (await accountOf(email))?.logins.length).toBe(2)
    await new Promise((resolve) => setTimeout(resolve, 50))
    await expect.poll(followed).toBe(before)
  })

  it('can report activity only for its own account', async () => {
    const email = newEmail()
    const page = await trainer(email)
    const { _id } = (await accountOf(email))!
    await page.call('registerActivityInApp', _id, 'Browser', '1.0.0_7', 'Europe/Madrid')
    expect((await accountOf(email))?.lastActivity).toMatchObject({ timeZone: 'Europe/Madrid' })
    const foreign = page.call('registerActivityInApp', 'somebodyElse', 'Browser', '1.0.0_7', 'Europe/Madrid')
    await expect(foreign).rejects.toMatchObject(refused('No tienes permiso'))
  })
})

describe('A forgotten password', () => {
  it('is replaced with the mailed link, which works once, and for one day', async () => {
    const email = newEmail()
    const signedIn = await trainer(email)
    const page = openPage()
    await expect(page.call('sendResetPwdEmail', newEmail())).rejects.toMatchObject(refused('ninguna cuenta'))

    async function mailedToken(): Promise<string> {
      await page.call('sendResetPwdEmail', email.toUpperCase())
      const { origin, pathname, searchParams } = new URL(resetLink(email, server.folder))
      expect([origin, searchParams.get('para')]).toEqual([server.address, email])
      return pathname.split('/').at(-1)!
    }

    const token = await mailedToken()
    await expect(page.call('sendResetPwdEmail', email)).rejects.toMatchObject(refused('Espera un minuto'))
    await expect(page.call('resetPassword', `${token}x`, 'nueva clave'))
      .rejects.toMatchObject(refused('ya no es válido'))
    await page.call('resetPassword', token, 'nueva clave')
    await expect(page.call('resetPassword', token, 'otra más')).rejects.toMatchObject(refused('ya no es válido'))
    await expect(signedIn.call('fileKey')).rejects.toMatchObject(refused('No tienes permiso'))
    await page.signIn(email, 'nueva clave')

    const late = await mailedToken()
    await server.services.db.accounts.update((await accountOf(email))!._id, ({ reset }) => {
      reset!.expiresAt = new Date(Date.now() - 1).toISOString()
    })
    await expect(page.call('resetPassword', late, 'otra más')).rejects.toMatchObject(refused('ya no es válido'))
  })
})

describe('A sign-up', () => {
  it('creates the owner of a business once, and only for the account that the same page has created', async () => {
    const [email, business] = [newEmail(), `Mi ${unique('Gym')} 24`]
    const page = openPage()
    await expect(page.call('createProfessional', business)).rejects.toMatchObject(refused('Crea primero tu cuenta'))
    await page.call('userSignup', email, password)
    await expect(openPage().call('createProfessional', business))
      .rejects.toMatchObject(refused('Crea primero tu cuenta'))
    await expect(openPage().call('userSignup', email.toUpperCase(), 'otra clave'))
      .rejects.toMatchObject(refused('Inicia sesión, o regístrate con otro email'))

    await page.call('createProfessional', business)
    await expect(page.call('createProfessional', unique('Otro')))
      .rejects.toMatchObject(refused('Crea primero tu cuenta'))
    const account = (await accountOf(email))!
    expect(account.roles).toEqual(['professional'])
    expect(await server.services.db.professionals.findOne({ userId: account._id })).toMatchObject({
      personalData: { email, business: business.toUpperCase(), subdomain: business.replaceAll(' ', '').toLowerCase() },
      // False, since nobody has written to the new owner yet.
      notifications: { chat: false },
    })
    await expect(page.call('checkSubdomain', business.replaceAll(' ', '')
      .toLowerCase())).rejects.toMatchObject(refused('disponible'))
  })

  const reserved = [
    '', 'app', 'www', 'localhost', 'files', 'img', 'soporte', 'ayudakorvana', 'soportetecnico', 'atencionalcliente',
    'pagos', 'seguridaddelacuenta', 'equipodesoporte',
  ]
  it.each(reserved)('refuses the name "%s", which belongs to the platform or sounds like it', async (subdomain) => {
    await expect(openPage().call('checkSubdomain', subdomain)).rejects.toMatchObject(refused('no está disponible'))
  })

  it.each(['fitsupport', 'soportevital', 'seguridadfit', 'tuequipo'])('allows the name "%s" for a gym', (subdomain) =>
    expect(openPage().call('checkSubdomain', subdomain)).resolves.toBeUndefined())

  it('can be continued after the business name was refused', async () => {
    const [email, page] = [newEmail(), openPage()]
    await page.call('userSignup', email, password)
    await expect(page.call('createProfessional', 'App')).rejects.toMatchObject(refused('no está disponible'))
    await expect(openPage().call('userSignup', email, 'adivinada')).rejects.toMatchObject(refused('Ya existe'))
    await page.call('userSignup', email, password)
    await page.call('createProfessional', unique('Gimnasio'))
    expect((await accountOf(email))?.roles).toEqual(['professional'])
  })

  it('shows the new business at once on other devices that are signed in', async () => {
    const [email, page, elsewhere] = [newEmail(), openPage(), openPage()]
    await page.call('userSignup', email, password)
    const { accountId } = await elsewhere.signIn(email, password)
    await elsewhere.subscribe('professionalProfile', accountId)
    await page.call('createProfessional', unique('Gimnasio'))
    await expect.poll(() => elsewhere.cache.collection('professionals').find()).toHaveLength(1)
  })
})

describe('An invitation to a team', () => {
  const invited = (email: string) => ({ email, name: 'Zoë <b>', surname: 'O\'Hara', type: 'collaborator' as const })

  it('lets the person with its link join the team of the sender, once', async () => {
    const { db } = server.services
    const ownerEmail = newEmail()
    const owner = await trainer(ownerEmail)
    const email = newEmail()
    const { url } = await owner.call('addGuest', invited(email))
    const [mailed] = mailsTo(email, server.folder)[0]!.links
    const proof = new URL(mailed!).searchParams.get('proof')!
    expect(mailed).toBe(`${url}?proof=${proof}`)
    expect(mailsTo(email, server.folder)[0]!.body).not.toContain('<b>')
    const guestId = url.split('/').at(-1)!
    const reminderId = (await owner.call('addGuest', invited(email))).url.split('/').at(-1)!

    const visitor = openPage()
    await visitor.subscribe('guestExposed', guestId)
    await visitor.subscribe('profesionalExposedForGuest', guestId)
    expect(visitor.cache.collection('guests').findOne()).toMatchObject({ name: 'ZOË <B>', email })
    const inviting = visitor.cache.collection('professionals').findOne()
    expect(inviting?.personalData).not.toHaveProperty('email')

    const typed = email.replace('ana', 'Ana')
    await visitor.call('userSignup', typed, password)
    await visitor.call('createCollaborator', guestId, proof)
    const account = (await accountOf(email))!
    expect(account).toMatchObject({ roles: ['collaborator'] })
    expect(account.isUnconfirmed).toBeUndefined()
    const joined = (await db.professionals.findOne({ userId: account._id }))!
    expect(joined).toMatchObject({ guestId, subscriptionData: { teamProfessional: inviting?._id } })
    await expect.poll(() => mailsTo(typed, server.folder)).toHaveLength(1)

    await visitor.signIn(email, password)
    await expect(visitor.call('addGuest', invited(newEmail()))).rejects.toMatchObject(refused('No tienes permiso'))

    // Once he is removed from the team, the collaborator cannot join again, by the same link or by an unused one.
    await db.professionals.remove(joined._id)
    await db.accounts.update(account._id, (stored) => void (stored.roles = []))
    await visitor.call('userSignup', email, password)
    for (const link of [guestId, reminderId]) {
      await expect(visitor.call('createCollaborator', link)).rejects.toMatchObject(refused('ya no es válida'))
    }
  })

  it('can be accepted with another address, which then still has to be confirmed', async () => {
    const [owner, slip, own] = [await trainer(newEmail()), newEmail(), newEmail()]
    for (const email of [slip, slip, own]) await owner.call('addGuest', invited(email))
    const { pathname, searchParams } = new URL(mailsTo(slip, server.folder)[0]!.links[0]!)
    const visitor = openPage()
    await visitor.call('userSignup', own, password)
    const guestId = pathname.split('/').at(-1)!
    await visitor.call('createCollaborator', guestId, searchParams.get('proof')!)
    expect(await accountOf(own)).toMatchObject({ roles: ['collaborator'], isUnconfirmed: true })
    await expect.poll(() => mailsTo(own, server.folder).slice(1)).toMatchObject([{ subject: 'Confirma tu email' }])
    await owner.subscribe('allGuests', 'collaborator')
    const followed = { email: own, enrolledAt: expect.any(String) }
    expect(owner.cache.collection('guests').find()).toMatchObject([followed, followed, followed])
    // The person who got the first mail by mistake must not learn the right address.
    const reader = openPage()
    await reader.subscribe('guestExposed', guestId)
    expect(reader.cache.collection('guests').get(guestId)).not.toHaveProperty('email')

    // If the member is removed after another change of address, only the invitation of a successor is left there.
    await visitor.signIn(own, password)
    await visitor.call('addEmail', newEmail(), password)
    await owner.call('addGuest', { ...invited(own), name: 'Eva' })
    await owner.call('deleteCollaborator', (await server.services.db.professionals.findOne({ guestId }))!._id)
    await expect.poll(() => owner.cache.collection('guests').find()).toMatchObject([{ name: 'EVA' }])
  })

  it('lets only one person join if several use its link at the same moment', async () => {
    const { url } = await (await trainer()).call('addGuest', invited(newEmail()))
    const guestId = url.split('/').at(-1)!
    const readers = [openPage(), openPage(), openPage()]
    for (const reader of readers) await reader.call('userSignup', newEmail(), password)
    await Promise.allSettled(readers.map((reader) => reader.call('createCollaborator', guestId)))
    expect(await server.services.db.professionals.count({ guestId })).toBe(1)
  })
})
