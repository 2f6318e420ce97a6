import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it, vi } from 'vitest'
import { containing, oneOf } from '@/both/platform/selector'
import type { Client, FirstAnswers } from '@/collections/clients'
import { longWork } from '@/server/platform/outbox'
import { mailsTo } from '../../mails'
import { memberPassword, unique } from '../support'
import { longAgo, type Member, refused, testTeam } from '../team'

const {
  server, db, owner, collaborator, stranger, newOwner, newCollaborator, newClient, absentClient, insert, visitor,
} = await testTeam({
  owner: {
    personalData: { name: 'Laura', surname: 'Gil', email: 'laura@example.com', subdomain: 'vidal' },
    customMetrics: [{ id: 'pulse', name: 'Pulso', unit: 'ppm', date: longAgo }],
  },
})

const password = 'entrenar'
const stored = async (id: string) => (await db.clients.get(id))!
const newEmail = () => `${unique('eva')}@example.com`

/** Opens the trainer's list of clients, and returns a function with the first names in it. */
async function listOf({ cache, subscribe }: Member): Promise<() => string[]> {
  await subscribe('allClientsIncludingArchivedOnlyPersonalData')
  return () => cache.collection('clients').find().map(({ personalData }) => personalData.name).sort()
}

describe('A free sign-up', () => {
  const healthy = { parq1: 'no', parq2: 'si', parq3: 'no', parq4: 'no', parq5: 'no', parq6: 'no', parq7: 'no' } as const
  const answers = {
    name: 'Eva',
    surname: 'Sanz',
    gender: 'female',
    target: 'Correr',
    birthdate: '1990-05-17',
    weight: '80.6',
    height: '175',
    ...healthy,
  } as const

  async function signUp(
    professionalId: string, email = newEmail(), link = '', invited: Partial<FirstAnswers> = {},
  ): Promise<Client> {
    const page = visitor()
    await page.call('userSignup', email, password)
    const query = new URLSearchParams(link)
    const given = [query.getAll('tags[]'), query.get('signature'), query.get('trainer')] as const
    await page.call('createClient', { ...answers, ...invited }, professionalId, ...given)
    const account = (await db.accounts.findOne({ emailKey: email.toLowerCase() }))!
    return (await db.clients.findOne({ userId: account._id }))!
  }

  it('assigns the client to the collaborator who has shared the link, and mails him', async () => {
    const member = await newCollaborator('Bea')
    const mails = vi.spyOn(server.services.mail, 'send').mockResolvedValue()
    const link = await member.call('signTags', [])
    const trainersOf = async (given: string) =>
      (await signUp(owner.id, newEmail(), given)).subscriptionData.collaboratorId
    expect(await trainersOf(link)).toEqual([member.id])
    const told = () => mails.mock.calls.filter(([{ to }]) => to === member.email).map(([{ subject }]) => subject)
    await expect.poll(told).toEqual(['Tienes un cliente nuevo'])
    // A link in which somebody has replaced the id of the trainer by hand.
    expect(await trainersOf(link.replace(member.id, (await newCollaborator('Eva')).id))).toEqual([])
    mails.mockRestore()
  })

  it('never assigns the client to a collaborator who is being removed at the same moment', async () => {
    // Repeated, since a single race may go well by luck.
    for (let race = 0; race < 10; race++) {
      const [member, email, page] = [await newCollaborator('Bea'), newEmail(), visitor()]
      const { url } = await member.call('addGuest', { email, name: 'Eva', surname: 'Sanz', type: 'client' })
      const invitation = new URL(url).searchParams.get('invitation')
      await page.call('userSignup', email, password)
      const [, removal] = await Promise.allSettled([
        page.call('createClient', { ...answers, invitation }, owner.id),
        owner.call('deleteCollaborator', member.id),
      ])
      const client = await db.clients.findOne({ 'personalData.email': email })
      expect(client?.subscriptionData.collaboratorId).toEqual(removal.status === 'fulfilled' ? [] : [member.id])
    }
  })

  it('creates only a guest of this trainer, whatever else the page sends', async () => {
    const [email, page] = [newEmail(), visitor()]
    await expect(page.call('createClient', answers, owner.id)).rejects.toMatchObject(refused('Crea primero tu cuenta'))
    await page.call('userSignup', email, password)
    await expect(page.call('createClient', answers, collaborator.id)).rejects.toMatchObject(refused('No encontramos'))

    const forged = {
      ...answers, _id: owner.id, userId: owner.accountId, email: 'otra@example.com', role: 'professional',
      subscriptionData: { status: 'active', planActive: true, collaboratorId: [stranger.id] },
    }
    await page.connection.call('createClient', [forged, owner.id])
    const account = (await db.accounts.findOne({ emailKey: email }))!
    const client = (await db.clients.findOne({ userId: account._id }))!
    expect([account.roles, client._id === owner.id]).toEqual([['client'], false])
    expect(client).toMatchObject({
      personalData: {
        name: 'Eva', email, birthdate: '1990-05-17T00:00:00.000Z', gender: 'female',
        notes: 'Objetivo en formulario de registro: Correr', parQ: ['no', 'si', 'no', 'no', 'no', 'no', 'no'],
      },
      evolution: {
        height: '175',
        metrics: [{ id: 'nfdskjnfds83', current: '80.6', data: [{ y: '80.6' }] }, { id: 'pulse', unit: 'ppm' }],
      },
    })
    expect(client.subscriptionData).toEqual({
      professionalId: owner.id, collaboratorId: [], isUninvited: true, status: 'activeGuest', plan_name: 'Invitado',
      compliance: { day: 100, week: 100, month: 100 },
    })
    await expect(page.call('createClient', answers, stranger.id))
      .rejects.toMatchObject(refused('Crea primero tu cuenta'))
    expect(await page.call('checkEmailNotExist', email.toUpperCase())).toBe(false)
  })

  it('adds the tags of a link only if the team has had it signed', async () => {
    const link = await collaborator.call('signTags', ['Grupo', 'Élite'])
    const eva = { name: 'Eva', surname: 'Sanz', email: newEmail(), type: 'client' } as const
    const { url } = await owner.call('addGuest', { ...eva, tags: ['Grupo'] })
    const foreign = await stranger.call('signTags', ['Grupo'])
    const tagsBy = async (query: string) => (await signUp(owner.id, newEmail(), query)).tags
    expect([await tagsBy(link), await tagsBy(new URL(url).search)]).toEqual([['Grupo', 'Élite'], ['Grupo']])
    expect(await db.professionals.get(owner.id)).toHaveProperty('clientTags', ['Grupo', 'Élite'])
    const forged = [foreign, link.replace('Grupo', 'VIP'), 'tags[]=Grupo&tags[]=VIP']
    for (const query of forged) expect(await tagsBy(query), query).toBeUndefined()

    // If a link was not signed, the trainer reads in his feed which of his existing tags it has asked for.
    const asked = await db.recentTasks.find({ professionalId: owner.id, type: 'askedTags' })
    expect(asked.map(({ text }) => text).toSorted()).toEqual(['Grupo', 'Grupo', 'Élite'])
  })

  it('sends a welcome message and the automatic forms, and shows the client to a lone trainer at once', async () => {
    const questions = [{ question: '¿Duermes bien?' }]
    const alone = await newOwner('Sola', {
      preferences: { chat: { welcomeMsg: '¡Hola!' } },
      forms: [
        { name: 'Hábitos', automatic: true, questions },
        { name: 'Suelto', automatic: false, questions },
        { name: 'Comidas', automatic: true, questions: [{ question: '¿Desayunas?' }] },
        { name: 'Repetido', automatic: true, questions },
      ],
    })
    const names = await listOf(alone)
    const client = await signUp(alone.id)
    await expect.poll(names).toEqual(['Eva'])
    expect(client.subscriptionData.collaboratorId).toEqual([alone.id])
    expect(client.notifications).toMatchObject({ chat: true })
    expect(client.personalData).toMatchObject({
      initialForm: [{ question: '¿Duermes bien?', answer: '' }], initialFormCompleted: false,
      forms: [{ name: 'Comidas', formCompleted: false }, { name: 'Repetido' }],
    })
    expect(await db.messages.find({ 'to._id': client._id }))
      .toMatchObject([{ content: '¡Hola!', from: { _id: alone.id } }])
    await expect.poll(() => mailsTo(client.personalData.email, server.folder)).toHaveLength(1)
  })

  const nothing = () => ({})
  const linkOf = (link: string) => {
    const { searchParams } = new URL(link)
    return { invitation: searchParams.get('invitation') ?? undefined, proof: searchParams.get('proof') ?? undefined }
  }

  it.each<[how: string, given: (handedOn: string, mailed: string) => Partial<FirstAnswers>, isConfirmed: boolean]>([
    ['by the link that his trainer hands on', (handedOn) => linkOf(handedOn), false],
    ['by the link of the mail', (_, mailed) => linkOf(mailed), true],
    ['once he has confirmed his address', nothing, false],
  ])('assigns an invited client to the collaborator who has invited him, %s', async (_, given, isConfirmed) => {
    const [email, collaborator] = [newEmail(), await newCollaborator('Bea')]
    const invited = email.replace('eva', 'Eva')
    const invitation = { name: 'Eva', surname: 'Sanz', type: 'client', plan: 'invitation' } as const
    const { url } = await collaborator.call('addGuest', { ...invitation, email: invited })
    await collaborator.call('addGuest', { ...invitation, email: newEmail() })
    const names = await listOf(collaborator)
    await collaborator.subscribe('allGuests', 'client')
    const followed = () => collaborator.cache.collection('guests').find().map(({ enrolledAt }) => !!enrolledAt).sort()
    const questions = [{ question: '¿Corres?' }]
    await collaborator.call('addFormQuestions', { name: 'Suyo', automatic: true, questions })

    const [mail] = mailsTo(invited, server.folder)
    const { _id, personalData } = await signUp(owner.id, email, undefined, given(url, mail!.links[0]!))
    expect(!personalData.isEmailUnconfirmed).toBe(isConfirmed)
    await expect(owner.call('addGuest', { ...invitation, email })).rejects.toMatchObject(refused('ya es cliente'))
    // With a confirmed address she cannot sign up with another trainer, who learns that when he invites her.
    if (isConfirmed) {
      await expect(stranger.call('addGuest', { ...invitation, email }))
        .rejects.toMatchObject(refused('ya tiene una cuenta'))
      const login = `/login-clientes?${new URLSearchParams({ subdomain: 'vidal', para: email })}`
      await expect.poll(() => mailsTo(email, server.folder))
        .toMatchObject([{ links: [expect.stringContaining(login)] }])
    }
    if (given === nothing) {
      // Without the link and a confirmed address, this may be somebody else who knows of the invitation.
      expect([(await stored(_id)).subscriptionData.collaboratorId, followed()]).toEqual([[], [false, false]])
      expect(await db.recentTasks.find({ clientId: _id })).toMatchObject([{ type: 'invitedAddress' }])
      await expect.poll(() => mailsTo(email, server.folder)).toHaveLength(1)
      const link = new URL(mailsTo(email, server.folder)[0]!.links[0]!)
      await visitor().call('confirmEmail', email, link.pathname.split('/').at(-1)!)
    }
    expect(await stored(_id)).toMatchObject({
      personalData: { initialForm: [{ question: '¿Corres?', answer: '' }] },
      subscriptionData: { collaboratorId: [collaborator.id] },
    })
    await expect.poll(names).toContain('Eva')
    await expect.poll(followed).toEqual([false, true])
  })

  it('accepts the invitation whose link was used, and not one that was sent to the entered address', async () => {
    const [slip, own, collaborator] = [newEmail(), newEmail(), await newCollaborator('Bea')]
    for (const email of [slip, slip, own]) {
      await collaborator.call('addGuest', { email, name: 'Eva', surname: 'Sanz', type: 'client', plan: 'invitation' })
    }
    const [mail] = mailsTo(slip, server.folder)
    const client = await signUp(owner.id, own, undefined, linkOf(mail!.links[0]!))
    // The mailed link proves only the address to which it was sent.
    expect(client).toMatchObject({
      personalData: { email: own, isEmailUnconfirmed: true }, subscriptionData: { collaboratorId: [collaborator.id] },
    })
    const sent = await db.guests.find({ professionalId: collaborator.id })
    expect(sent.map(({ email, enrolledAt }) => [email, !!enrolledAt]).sort())
      .toEqual([[own, false], [own, true], [own, true]])
    expect(await db.recentTasks.find({ clientId: client._id })).toMatchObject([{ type: 'invitedAddress' }])
  })

  it('gives the last place to only one of several clients, and the others can try again later', async () => {
    const busy = await newOwner('Llena', { paymentsData: { maxActiveClients: 2 } })
    await absentClient('Una', [], {}, busy)
    await busy.call('archiveClient', await absentClient('Antigua', [], {}, busy))
    const pages = [visitor(), visitor(), visitor()]
    expect(await pages[0]!.call('checkVacancies', busy.id)).toBe(true)
    const emails = pages.map(() => newEmail())
    await Promise.all(pages.map((page, index) => page.call('userSignup', emails[index]!, password)))
    await db.accounts.updateAll({ emailKey: oneOf(emails) }, (account) => void delete account.isUnconfirmed)
    const tries = await Promise.allSettled(pages.map((page) => page.call('createClient', answers, busy.id)))
    expect(tries.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
    expect(await pages[0]!.call('checkVacancies', busy.id)).toBe(false)

    for (let count = 0; count < 2; count++) {
      await pages[0]!.call('saveLead', 'lead@example.com', 'Ana', '', busy.id, { id: 'none' })
    }
    expect(await db.leads.find({ professionalId: busy.id })).toMatchObject([{ email: 'lead@example.com', name: 'Ana' }])
    const told = () => mailsTo(busy.email, server.folder).filter(({ subject }) => subject.includes('espera una plaza'))
    await expect.poll(told).toMatchObject([{ body: expect.stringContaining('Ana (lead@example.com) quería') }])

    await db.professionals.update(busy.id, ({ paymentsData }) => void (paymentsData!.maxActiveClients = -1))
    const again = tries.findIndex(({ status }) => status === 'rejected')
    await pages[again]!.call('userSignup', emails[again]!, password)
    await pages[again]!.call('createClient', answers, busy.id)
    await pages[again]!.signIn(emails[again]!, password)
  })
})

it('A guest without invitation and confirmed address takes no place until a trainer works with him', async () => {
  const task = { type: 'bodyStats', title: 'Medidas', date: longAgo } as const
  const ways: ((trainer: Member, clientId: string) => Promise<unknown>)[] = [
    (trainer, clientId) => trainer.call('addMultiTagsClient', ['Grupo'], [clientId]),
    (trainer, _id) => trainer.call('updateClientAccount', { _id, phone: '600' }),
    (trainer, clientId) => trainer.call('addEventToClient', { ...task, clientId }),
  ]
  for (const accept of ways) {
    const trainer = await newOwner('Llena', { paymentsData: { maxActiveClients: 1 } })
    const personalData = { name: 'FALSA', surname: 'GIL', isEmailUnconfirmed: true }
    const clientId = await absentClient('Falsa', [], { personalData, subscriptionData: { isUninvited: true } }, trainer)
    const isFree = () => trainer.call('checkVacancies', trainer.id)
    expect(await isFree()).toBe(true)
    await accept(trainer, clientId)
    expect(await isFree(), String(accept)).toBe(false)
  }
})

describe('An assignment', () => {
  it('shows the client to this collaborator and to no other, until it is removed', async () => {
    const team = await newOwner('Marta')
    const ana = await newCollaborator('Ana', {}, team)
    const ben = await newCollaborator('Ben', { createdAt: '2026-01-02T00:00:00.000Z' }, team)
    const [one, two] = [await absentClient('Uno', [], {}, team), await absentClient('Dos', [], {}, team)]
    const foreign = await absentClient('Tres', [], {}, stranger)
    const [ofTeam, ofAna, ofBen] = [await listOf(team), await listOf(ana), await listOf(ben)]
    expect([ofTeam(), ofAna(), ofBen()]).toEqual([['Dos', 'Uno'], [], []])

    await expect(ana.call('assignClientToCollaborator', ana.id, [one]))
      .rejects.toMatchObject(refused('No tienes permiso'))
    await expect(team.call('assignClientToCollaborator', collaborator.id, [one]))
      .rejects.toMatchObject(refused('no es de tu equipo'))
    await expect(team.call('assignClientToCollaborator', ana.id, [one, foreign]))
      .rejects.toMatchObject(refused('No tienes acceso'))
    expect(ofAna()).toEqual([])

    const assign = (trainer: { id: string }, ...clients: string[]) =>
      team.call('assignClientToCollaborator', trainer.id, clients)
    expect([await assign(ana, one, two), await assign(ana, one), await assign(team, one)])
      .toEqual([{ isMailed: true }, { isMailed: true }, { isMailed: false }])
    expect((await stored(one)).subscriptionData.collaboratorId).toEqual([ana.id, team.id])
    await expect.poll(() => [ofAna(), ofBen()]).toEqual([['Dos', 'Uno'], []])
    const { email } = (await db.accounts.get(ana.accountId))!
    const mailed = () => mailsTo(email, server.folder)
      .map(({ subject, links }) => `${subject}: ${new URL(links[0]!).pathname}`).sort()
    await expect.poll(mailed)
      .toEqual(['Tienes 2 clientes nuevos: /clientes', `Tienes un cliente nuevo: /clientes/${one}/informacion`])
    expect(await team.call('allCollaborators')).toMatchObject([
      { _id: ana.id, calculatedClients: { activeClientsPay: 0, activeClientsGuest: 2 } },
      { _id: ben.id, calculatedClients: { activeClientsPay: 0, activeClientsGuest: 0 } },
    ])

    await team.call('deassignPt', ana.id, one)
    await team.call('desassign', two)
    await expect.poll(ofAna).toEqual([])
    expect((await stored(one)).subscriptionData.collaboratorId).toEqual([team.id])
    await expect(ana.call('archiveClient', one)).rejects.toMatchObject(refused('No tienes acceso'))

    await db.accounts.update(ben.accountId, (account) => void (account.isUnconfirmed = true))
    expect(await assign(ben, one)).toEqual({ isMailed: false })
  })

  it.each(['first', 'last'])('moves one-to-one sessions, too, if the former trainer is removed %s', async (when) => {
    const team = await newOwner('Marta')
    const [ana, ben] = [await newCollaborator('Ana', {}, team), await newCollaborator('Ben', {}, team)]
    const [one, two] = [await absentClient('Uno', [ana], {}, team), await absentClient('Dos', [ana], {}, team)]
    const plan = (owner: string, ...participants: string[]) => insert('liveSessions', {
      owner, participants, team: team.id, title: 'Fuerza', date: '2999-01-01T10:00:00.000Z', public: false,
      tags: 'public', removed: false,
    })
    const sessions = [await plan(ana.id, one), await plan(ana.id, one, two), await plan(team.id, one)]
    const steps = [
      () => team.call('deassignPt', ana.id, one), () => team.call('assignClientToCollaborator', ben.id, [one]),
    ]
    for (const step of when === 'first' ? steps : steps.toReversed()) await step()
    const owners = await Promise.all(sessions.map(async (id) => (await db.liveSessions.get(id))?.owner))
    expect(owners).toEqual([ben.id, ana.id, team.id])
  })

  it.each([['is still of the team', 101], ['has left it', 0]])(
    'of many clients that was interrupted is completed only for a trainer of the team: he %s',
    async (fate, given) => {
      const team = await newOwner('Marta')
      const ana = await newCollaborator('Ana', {}, team)
      const clients = await Promise.all(Array.from({ length: 101 }, () => absentClient('Uno', [], {}, team)))
      const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
      const breaking = vi.spyOn(Object.getPrototypeOf(db.deliveries), 'remove').mockRejectedValue(new Error('Apagón'))
      await team.call('assignClientToCollaborator', ana.id, clients)
      for (const spy of [logged, breaking]) spy.mockRestore()
      const his = () => db.clients.count({ 'subscriptionData.collaboratorId': containing(ana.id) })
      expect(await his()).toBe(0)

      if (fate === 'has left it') await team.call('deleteCollaborator', ana.id)
      await longWork.jobs.finishDeliveries.run(server.services, new Date())
      expect(await his()).toBe(given)
    },
  )
})

describe('A client who leaves', () => {
  it('can be archived, reactivated, and deleted with all his data', async () => {
    const { files } = server.services
    const [leaving, staying] = [await newClient('Sale', [collaborator]), await newClient('Sigue', [collaborator])]
    await leaving.call('addMessage', 'Hola', collaborator.id)
    await staying.call('addMessage', 'Hola', collaborator.id)
    const partner = () => db.conversations.findOne({ clientId: leaving.id })

    await expect(collaborator.call('deleteClient', leaving.id)).rejects.toMatchObject(refused('Archiva primero'))
    await collaborator.call('archiveClient', leaving.id)
    expect([(await stored(leaving.id)).subscriptionData.archived, await partner()])
      .toMatchObject([true, { clientArchived: true }])
    await collaborator.call('reactivateClient', leaving.id)
    expect((await stored(leaving.id)).subscriptionData).not.toHaveProperty('archived')
    expect(await partner()).not.toHaveProperty('clientArchived')
    await collaborator.call('archiveClient', leaving.id)

    const photos: string[] = []
    for (const { id: clientId } of [leaving, staying]) {
      const task = { clientId, title: 'Correr', date: longAgo, completed: false, removed: false, createdAt: longAgo }
      await db.calEvents.insert({ ...task, type: 'bodyPhoto' })
      const { email } = (await stored(clientId)).personalData
      const contact = { email, name: 'a', surname: 'b', createdAt: longAgo }
      await db.leads.insert({ ...contact, professionalId: owner.id })
      const invitation = { ...contact, email: email.toUpperCase(), type: 'client' as const }
      await db.guests.insert({ ...invitation, professionalId: collaborator.id, enrolledAt: longAgo })
      await db.recentTasks.insert({ clientId, professionalId: owner.id, type: 'workout', text: '', date: longAgo })
      const meta = { createdAt: longAgo, clientId, type: 'bodyPhoto' as const }
      const photo = { name: 'a', size: 1, type: 'image/png', meta }
      photos.push(join(files.directory, (await db.Images.insert(photo))._id))
      writeFileSync(photos.at(-1)!, 'a')
    }
    const halfSent = await leaving.call('uploadImage', { name: 'a', size: 9, type: 'image/png' }, { type: 'bodyPhoto' })
    photos.push(join(files.directory, halfSent))
    for (const participants of [[leaving.id, staying.id], [leaving.id]]) {
      const form = ['public', longAgo, 'Yoga', '', longAgo, 60, 'UTC', participants, ''] as const
      await owner.call('createMeeting', ...form, 'face2face', undefined, false, 0)
    }
    const laterAddress = newEmail()
    await leaving.call('addEmailClient', laterAddress, memberPassword)
    await owner.call('addMultiTagsClient', ['Solo suya'], [leaving.id])
    await owner.call('updateClientTagsOfProfessional', owner.id)

    await db.clients.update(leaving.id, ({ subscriptionData }) => {
      Object.assign(subscriptionData, { stripeSubscription: 'sub', status: 'active' })
    })
    await expect(collaborator.call('deleteClient', leaving.id)).rejects.toMatchObject(refused('Cancela primero'))
    await db.clients.update(leaving.id, ({ subscriptionData }) => void (subscriptionData.status = 'canceled'))
    await expect(stranger.call('deleteClient', leaving.id)).rejects.toMatchObject(refused('No tienes acceso'))
    await collaborator.call('deleteClient', leaving.id)

    const left = async (clientId: string) => Promise.all([
      db.clients.count({ _id: clientId }),
      db.calEvents.count({ clientId }),
      db.recentTasks.count({ clientId }),
      db.conversations.count({ clientId }),
      db.messages.count({ 'from._id': clientId }),
      db.Images.count({ 'meta.clientId': clientId }),
    ])
    expect([await left(leaving.id), await left(staying.id)]).toEqual([[0, 0, 0, 0, 0, 0], [1, 2, 1, 1, 1, 1]])
    const named = [...(await db.guests.find({})), ...(await db.leads.find({}))].map(({ email }) => email.toLowerCase())
    expect([leaving.email, laterAddress, staying.email].map((email) => named.filter((each) => each === email).length))
      .toEqual([0, 0, 2])
    // The session that was only for the deleted client was deleted, too.
    const shared = { participants: [staying.id] }
    expect(await db.liveSessions.find({ team: owner.id, removed: false })).toMatchObject([shared])
    expect(JSON.stringify(await db.calEvents.find({ clientId: staying.id }))).not.toContain(leaving.id)
    expect((await db.professionals.get(owner.id))!.clientTags).not.toContain('Solo suya')
    expect(photos.map(existsSync)).toEqual([false, true, false])
    await expect(leaving.call('fileKey')).rejects.toMatchObject(refused('No tienes permiso'))
  })
})

describe('A profile', () => {
  it('keeps mode, tags and photo if they are not sent, and lets only trainers change mode and tags', async () => {
    const client = await newClient('Iris', [collaborator], { tags: ['a'] })
    async function photoOf(clientId: string): Promise<string> {
      const meta = { createdAt: longAgo, clientId, type: 'profilePhoto' as const }
      return (await db.Images.insert({ name: 'a', size: 1, type: 'image/png', meta }))._id
    }
    const [own, foreign] = [await photoOf(client.id), await photoOf('other')]
    const typed = { _id: client.id, name: 'josé', surname: 'lópez', notes: '', phone: '600', height: '181' }
    const after = async () => {
      const { tags, imgId, subscriptionData: { mode } } = await stored(client.id)
      return { tags, imgId, mode }
    }

    await collaborator.call('updateClientAccount', { ...typed, mode: 'hybrid' }, false, ['b', 'b'])
    expect(await after()).toEqual({ tags: ['b'], mode: 'hybrid' })
    await expect(client.call('updateClientAccount', typed, foreign))
      .rejects.toMatchObject(refused('No encontramos la imagen'))
    await expect(stranger.call('updateClientAccount', typed, 'refused'))
      .rejects.toMatchObject(refused('No tienes acceso'))
    await client.call('updateClientAccount', { ...typed, mode: 'remote' }, own, ['vip'])
    expect(await after()).toEqual({ tags: ['b'], mode: 'hybrid', imgId: own })
    await owner.call('updateClientAccount', typed, undefined, [])
    expect(await after()).toEqual({ tags: [], mode: 'hybrid', imgId: own })
    expect(await stored(client.id)).toMatchObject({
      personalData: { name: 'JOSÉ', surname: 'LÓPEZ', phone: '600' },
      evolution: { height: '181' },
    })
  })
})

describe('The activity of clients', () => {
  const day = (offset: number) => new Date(new Date().setHours(offset * 24, 0, 0, 0)).toISOString()

  it('shows for whom nothing is planned', async () => {
    const coach = await newOwner('Nadia')
    const tasks: [name: string, event: object | undefined, isIdle: boolean][] = [
      ['Sin nada', undefined, true],
      ['Hoy', { date: day(0) }, false],
      ['Mañana', { date: day(1) }, false],
      ['Pasado', { date: day(-2) }, true],
      ['Borrada', { date: day(1), removed: true }, true],
      ['Libre', { date: day(0), type: 'registerActivity' }, true],
    ]
    for (const [name, event] of tasks) {
      const clientId = await absentClient(name, [], {}, coach)
      if (event) await db.calEvents.insert({ clientId, type: 'workout', removed: false, ...event } as never)
    }
    await coach.call('archiveClient', await absentClient('Archivada', [], {}, coach))
    const idle = await coach.call('getClientsWithoutPlanification')
    expect(idle.map(({ personalData }) => personalData.name))
      .toEqual(tasks.filter(([, , isIdle]) => isIdle).map(([name]) => name).sort())
    expect(idle[0]).toMatchObject({ subscriptionData: { plan_name: 'Invitado' } })
  })

  it('appears in the feed of the trainers only if it is stored', async () => {
    const client = await newClient('Sara')
    const activity = { title: 'Pádel', date: day(0) }
    await client.call('registerActivityTaskForClient', client.id, activity)
    expect(await db.recentTasks.count({ clientId: client.id })).toBe(0)
    await db.calEvents.insert({ ...activity, clientId: client.id, type: 'registerActivity' } as never)
    await client.call('registerActivityTaskForClient', client.id, activity)
    expect(await db.recentTasks.find({ clientId: client.id }))
      .toMatchObject([{ type: 'registerActivity', text: 'Pádel' }])
  })
})
