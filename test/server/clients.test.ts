import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { Client } from '@/collections/clients'
import { mailsTo } from '../mails'
import { startTestServer, testMember, testPage, unique, type TestPage } from './support'

type Member = Awaited<ReturnType<typeof testMember>>

const longAgo = '2026-01-01T00:00:00.000Z'
const password = 'entrenar'
const opened: { close(): void }[] = []

let server: Awaited<ReturnType<typeof startTestServer>>
let owner: Member
/** A collaborator of the owner's team. */
let mate: Member
let stranger: Member

beforeAll(async () => {
  server = await startTestServer()
  owner = await member('professional', 'Laura', { customMetrics: [{ id: 'pulse', name: 'Pulso', unit: 'ppm', date: longAgo }] })
  mate = await member('collaborator', 'Diego', { subscriptionData: { teamProfessional: owner.id } })
  stranger = await member('professional', 'Ajena')
})
afterAll(async () => {
  opened.forEach(({ close }) => close())
  await server.close()
})

async function member(...person: [role: 'professional' | 'collaborator' | 'client', name: string, record?: object]): Promise<Member> {
  const made = await testMember(server, ...person)
  opened.push(made)
  return made
}

function visitor(): TestPage {
  const page = testPage(server)
  opened.push(page)
  return page
}

/** A client of the trainer's, assigned to these trainers. */
const clientOf = (trainer: Member, collaboratorId: string[] = [], more: object = {}) => ({
  evolution: { height: '170', metrics: [] },
  subscriptionData: { professionalId: trainer.id, collaboratorId, compliance: {}, status: 'activeGuest', plan_name: 'Invitado' },
  ...more,
})
const newClient = (name: string, ...given: Parameters<typeof clientOf>) => member('client', name, clientOf(...given))
/** One who is never there himself. */
async function absentClient(name: string, trainer: Member): Promise<string> {
  const person = { userId: unique('user'), personalData: { name, surname: 'Gil' }, createdAt: longAgo, ...clientOf(trainer) }
  return (await server.services.db.clients.insert(person as never))._id
}
const stored = async (id: string) => (await server.services.db.clients.get(id))!
const refused = (reason: string) => ({ reason: expect.stringContaining(reason) as string })
const newEmail = () => `${unique('eva')}@example.com`

/** The clients that a trainer's list shows, by first name. */
async function listOf({ cache, subscribe }: Member): Promise<() => string[]> {
  await subscribe('allClientsIncludingArchivedOnlyPersonalData')
  return () => cache.collection('clients').find().map(({ personalData }) => personalData.name).sort()
}

describe('A free sign-up', () => {
  const healthy = { parq1: 'no', parq2: 'si', parq3: 'no', parq4: 'no', parq5: 'no', parq6: 'no', parq7: 'no' } as const
  const answers = { name: 'Eva', surname: 'Sanz', gender: 'female', target: 'Correr', birthdate: '1990-05-17', weight: '80.6', height: '175', ...healthy } as const

  async function signUp(professionalId: string, email = newEmail(), tags?: string[]): Promise<Client> {
    const page = visitor()
    await page.call('userSignup', email, password)
    await page.call('createClient', answers, professionalId, tags)
    const account = (await server.services.db.accounts.findOne({ emailKey: email.toLowerCase() }))!
    return (await server.services.db.clients.findOne({ userId: account._id }))!
  }

  it('makes nothing but a guest of the trainer, whatever the page sends', async () => {
    const [email, page] = [newEmail(), visitor()]
    await expect(page.call('createClient', answers, owner.id)).rejects.toMatchObject(refused('Crea primero tu cuenta'))
    await page.call('userSignup', email, password)
    await expect(page.call('createClient', answers, mate.id)).rejects.toMatchObject(refused('No encontramos'))

    const forged = {
      ...answers, _id: owner.id, userId: owner.accountId, email: 'otra@example.com', role: 'professional',
      subscriptionData: { status: 'active', planActive: true, collaboratorId: [stranger.id] },
    }
    await page.connection.call('createClient', [forged, owner.id, ['b', 'a']])
    const { db } = server.services
    const account = (await db.accounts.findOne({ emailKey: email }))!
    const client = (await db.clients.findOne({ userId: account._id }))!
    expect([account.roles, client._id === owner.id]).toEqual([['client'], false])
    expect(client).toMatchObject({
      tags: ['b', 'a'],
      personalData: {
        name: 'Eva', email, birthdate: '1990-05-17T00:00:00.000Z', gender: 'female',
        notes: 'Objetivo en formulario de registro: Correr', parQ: ['no', 'si', 'no', 'no', 'no', 'no', 'no'],
      },
      evolution: { height: '175', metrics: [{ id: 'nfdskjnfds83', current: '80.6', data: [{ y: '80.6' }] }, { id: 'pulse', unit: 'ppm' }] },
    })
    expect(client.subscriptionData).toEqual({
      professionalId: owner.id, collaboratorId: [], status: 'activeGuest', plan_name: 'Invitado',
      compliance: { day: 100, week: 100, month: 100 },
    })
    expect(await db.professionals.get(owner.id)).toHaveProperty('clientTags', ['a', 'b'])
    await expect(page.call('createClient', answers, stranger.id)).rejects.toMatchObject(refused('Crea primero tu cuenta'))
    expect(await page.call('checkEmailNotExist', email.toUpperCase())).toBe(false)
  })

  it('greets the client, sends the automatic forms, and is in the list of a trainer who works alone at once', async () => {
    const questions = [{ question: '¿Duermes bien?' }]
    const alone = await member('professional', 'Sola', {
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
    expect(await server.services.db.messages.find({ 'to._id': client._id })).toMatchObject([{ content: '¡Hola!', from: { _id: alone.id } }])
    await expect.poll(() => mailsTo(client.personalData.email, server.folder)).toHaveLength(1)
  })

  it('brings an invited client to the collaborator who has invited him', async () => {
    const email = newEmail()
    const invitation = { name: 'Eva', surname: 'Sanz', type: 'client', plan: 'invitation' } as const
    await mate.call('addGuest', { ...invitation, email: email.toUpperCase() })
    await mate.call('addGuest', { ...invitation, email: newEmail() })
    const names = await listOf(mate)
    await mate.subscribe('allGuests', 'client')
    const client = await signUp(owner.id, email)
    expect(client.subscriptionData.collaboratorId).toEqual([mate.id])
    await expect.poll(names).toContain('Eva')
    await expect.poll(() => mate.cache.collection('guests').find().map(({ enrolledAt }) => !!enrolledAt).sort()).toEqual([false, true])
  })

  it('gives the last place to one of those who want it, and the other can try again', async () => {
    const busy = await member('professional', 'Llena', { paymentsData: { maxActiveClients: 2 } })
    await absentClient('Una', busy)
    await busy.call('archiveClient', await absentClient('Antigua', busy))
    const pages = [visitor(), visitor(), visitor()]
    expect(await pages[0]!.call('checkVacancies', busy.id)).toBe(true)
    const emails = pages.map(() => newEmail())
    await Promise.all(pages.map((page, index) => page.call('userSignup', emails[index]!, password)))
    const tries = await Promise.allSettled(pages.map((page) => page.call('createClient', answers, busy.id)))
    expect(tries.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
    expect(await pages[0]!.call('checkVacancies', busy.id)).toBe(false)

    for (let count = 0; count < 2; count++) await pages[0]!.call('saveLead', 'lead@example.com', 'Ana', '', busy.id, { id: 'none' })
    expect(await server.services.db.leads.find({ professionalId: busy.id })).toMatchObject([{ email: 'lead@example.com', name: 'Ana' }])

    await server.services.db.professionals.update(busy.id, ({ paymentsData }) => void (paymentsData!.maxActiveClients = -1))
    const again = tries.findIndex(({ status }) => status === 'rejected')
    await pages[again]!.call('userSignup', emails[again]!, password)
    await pages[again]!.call('createClient', answers, busy.id)
    await pages[again]!.signIn(emails[again]!, password)
  })
})

describe('An assignment', () => {
  it('shows the client to the collaborator and to nobody else, until it is taken back', async () => {
    const team = await member('professional', 'Marta')
    const [ana, ben] = [
      await member('collaborator', 'Ana', { subscriptionData: { teamProfessional: team.id } }),
      await member('collaborator', 'Ben', { subscriptionData: { teamProfessional: team.id }, createdAt: '2026-01-02T00:00:00.000Z' }),
    ]
    const [one, two, foreign] = [await absentClient('Uno', team), await absentClient('Dos', team), await absentClient('Tres', stranger)]
    const [ofTeam, ofAna, ofBen] = [await listOf(team), await listOf(ana), await listOf(ben)]
    expect([ofTeam(), ofAna(), ofBen()]).toEqual([['Dos', 'Uno'], [], []])

    await expect(ana.call('assignClientToCollaborator', ana.id, [one])).rejects.toMatchObject(refused('No tienes permiso'))
    await expect(team.call('assignClientToCollaborator', mate.id, [one])).rejects.toMatchObject(refused('no es de tu equipo'))
    await expect(team.call('assignClientToCollaborator', ana.id, [one, foreign])).rejects.toMatchObject(refused('No tienes acceso'))
    expect(ofAna()).toEqual([])

    await team.call('assignClientToCollaborator', ana.id, [one, two])
    await team.call('assignClientToCollaborator', ana.id, [one])
    await team.call('assignClientToCollaborator', team.id, [one])
    expect((await stored(one)).subscriptionData.collaboratorId).toEqual([ana.id, team.id])
    await expect.poll(() => [ofAna(), ofBen()]).toEqual([['Dos', 'Uno'], []])
    const { email } = (await server.services.db.accounts.get(ana.accountId))!
    await expect.poll(() => mailsTo(email, server.folder).map(({ subject }) => subject).sort()).toEqual(['Tienes 2 clientes nuevos', 'Tienes un cliente nuevo'])
    expect(await team.call('allCollaborators')).toMatchObject([
      { _id: ana.id, calculatedClients: { activeClientsPay: 0, activeClientsGuest: 2 } },
      { _id: ben.id, calculatedClients: { activeClientsPay: 0, activeClientsGuest: 0 } },
    ])

    await team.call('deassignPt', ana.id, one)
    await team.call('desassign', two)
    await expect.poll(ofAna).toEqual([])
    expect((await stored(one)).subscriptionData.collaboratorId).toEqual([team.id])
    await expect(ana.call('archiveClient', one)).rejects.toMatchObject(refused('No tienes acceso'))
  })
})

describe('A client who leaves', () => {
  it('is archived, comes back, and is deleted with everything of his', async () => {
    const { db, files } = server.services
    const [leaving, staying] = [await newClient('Sale', owner, [mate.id]), await newClient('Sigue', owner, [mate.id])]
    await leaving.call('addMessage', 'Hola', mate.id)
    await staying.call('addMessage', 'Hola', mate.id)
    const partner = () => db.conversations.findOne({ clientId: leaving.id })

    await expect(mate.call('deleteClient', leaving.id)).rejects.toMatchObject(refused('Archiva primero'))
    await mate.call('archiveClient', leaving.id)
    expect([(await stored(leaving.id)).subscriptionData.archived, await partner()]).toMatchObject([true, { clientArchived: true }])
    await mate.call('reactivateClient', leaving.id)
    expect((await stored(leaving.id)).subscriptionData).not.toHaveProperty('archived')
    expect(await partner()).not.toHaveProperty('clientArchived')
    await mate.call('archiveClient', leaving.id)

    const photos: string[] = []
    for (const { id: clientId } of [leaving, staying]) {
      const task = { clientId, title: 'Correr', date: longAgo, completed: false, removed: false, createdAt: longAgo }
      await db.calEvents.insert({ ...task, type: 'bodyPhoto' })
      await db.recentTasks.insert({ clientId, professionalId: owner.id, type: 'workout', text: '', date: longAgo })
      const photo = { name: 'a', size: 1, type: 'image/png', meta: { createdAt: longAgo, clientId, type: 'bodyPhoto' as const } }
      photos.push(join(files.directory, (await db.Images.insert(photo))._id))
      writeFileSync(photos.at(-1)!, 'a')
    }
    const session = await db.liveSessions.insert({ team: owner.id, participants: [leaving.id, staying.id] } as never)

    await db.clients.update(leaving.id, ({ subscriptionData }) => void Object.assign(subscriptionData, { stripeSubscription: 'sub', status: 'active' }))
    await expect(mate.call('deleteClient', leaving.id)).rejects.toMatchObject(refused('Cancela primero'))
    await db.clients.update(leaving.id, ({ subscriptionData }) => void (subscriptionData.status = 'canceled'))
    await expect(stranger.call('deleteClient', leaving.id)).rejects.toMatchObject(refused('No tienes acceso'))
    await mate.call('deleteClient', leaving.id)

    const left = async (clientId: string) => Promise.all([
      db.clients.count({ _id: clientId }),
      db.calEvents.count({ clientId }),
      db.recentTasks.count({ clientId }),
      db.conversations.count({ clientId }),
      db.messages.count({ 'from._id': clientId }),
      db.Images.count({ 'meta.clientId': clientId }),
    ])
    expect([await left(leaving.id), await left(staying.id)]).toEqual([[0, 0, 0, 0, 0, 0], [1, 1, 1, 1, 1, 1]])
    expect((await db.liveSessions.get(session._id))!.participants).toEqual([staying.id])
    expect(photos.map(existsSync)).toEqual([false, true])
    await expect(leaving.call('fileKey')).rejects.toMatchObject(refused('No tienes permiso'))
  })
})

describe('A form', () => {
  const form = (name: string, ...questions: string[]) => ({ name, automatic: false, questions: questions.map((question) => ({ question })) })
  const answer = (text: string) => [{ question: 'inventada', answer: text }]

  it('is answered once, and nothing that is sent later touches the answer', async () => {
    const client = await newClient('Nora', owner, [mate.id])
    await mate.subscribe('allRecentTasks')
    const first = form('Primero', '¿Duermes?')
    await owner.call('sendInitialForm', client.id, first)
    await expect(mate.call('sendInitialForm', client.id, first)).rejects.toMatchObject(refused('ya está enviado'))
    await client.call('sendCompletedInitialForm', client.id, answer('Ocho horas'))
    await expect(client.call('sendCompletedInitialForm', client.id, answer(''))).rejects.toMatchObject(refused('ya no está pendiente'))

    await mate.call('sendInitialForm', client.id, first)
    await mate.call('sendCompletedFormFromPT', client.id, { name: 'Visita', questions: [{ question: '¿Dolor?', answer: 'No' }] })
    const pending = (await stored(client.id)).personalData.forms![0]!
    await client.call('sendCompletedForm', client.id, { ...pending, questions: answer('Nueve') })
    await expect(client.call('sendCompletedForm', client.id, { ...pending, questions: answer('') })).rejects.toMatchObject(refused('ya no está'))
    await expect(client.call('sendCompletedForm', client.id, { id: 'private', questions: answer('') })).rejects.toMatchObject(refused('ya no está'))

    expect((await stored(client.id)).personalData).toMatchObject({
      initialForm: [{ question: '¿Duermes?', answer: 'Ocho horas' }], initialFormCompleted: true,
      forms: [
        { name: 'Primero', formCompleted: true, questions: [{ question: '¿Duermes?', answer: 'Nueve' }] },
        { name: 'Visita', id: 'private', formCompleted: true, questions: [{ question: '¿Dolor?', answer: 'No' }] },
      ],
    })
    const feed = () => mate.cache.collection('recentTasks').find(({ clientId }) => clientId === client.id).map(({ type, text }) => `${type} ${text}`)
    await expect.poll(() => feed().sort()).toEqual(['completedForm Formulario inicial', 'completedForm Primero'])
  })
})

describe('A profile', () => {
  it('keeps mode, tags and photo unless they are sent, and leaves mode and tags to the trainers', async () => {
    const { db } = server.services
    const client = await newClient('Iris', owner, [mate.id], { tags: ['a'] })
    const photoOf = async (clientId: string) =>
      (await db.Images.insert({ name: 'a', size: 1, type: 'image/png', meta: { createdAt: longAgo, clientId, type: 'profilePhoto' } }))._id
    const [own, foreign] = [await photoOf(client.id), await photoOf('other')]
    const typed = { _id: client.id, name: 'josé', surname: 'lópez', notes: '', phone: '600', height: '181' }
    const after = async () => {
      const { tags, imgId, subscriptionData: { mode } } = await stored(client.id)
      return { tags, imgId, mode }
    }

    await mate.call('updateClientAccount', { ...typed, mode: 'hybrid' }, false, ['b', 'b'])
    expect(await after()).toEqual({ tags: ['b'], mode: 'hybrid' })
    await expect(client.call('updateClientAccount', typed, foreign)).rejects.toMatchObject(refused('no es de este cliente'))
    await client.call('updateClientAccount', { ...typed, mode: 'remote' }, own, ['vip'])
    expect(await after()).toEqual({ tags: ['b'], mode: 'hybrid', imgId: own })
    await owner.call('updateClientAccount', typed, undefined, [])
    expect(await after()).toEqual({ tags: [], mode: 'hybrid', imgId: own })
    expect(await stored(client.id)).toMatchObject({ personalData: { name: 'JOSÉ', surname: 'LÓPEZ', phone: '600' }, evolution: { height: '181' } })
  })
})

describe('A document', () => {
  it('is read by those who have access, for as long as they have it', async () => {
    const { db } = server.services
    const client = await newClient('Lola', stranger, [])
    const entry = async (name: string, visibleAllClients: boolean, team: string) => {
      const file = await db.Documents.insert({ name, size: 1, type: 'text/plain', meta: { createdAt: longAgo, team, name, description: '', visibleAllClients } })
      return db.filesForClients.insert({
        name, description: '', visibleAllClients, docId: file._id, ownerName: '', team, public: false, removed: false, createdAt: longAgo, updatedAt: longAgo,
      })
    }
    await entry('Todos', true, stranger.id)
    const [hers, foreign] = [await entry('Suyo', false, stranger.id), await entry('Ajeno', false, owner.id)]
    await client.subscribe('allFilesForClient', client.accountId)
    await client.subscribe('docsForClient', client.accountId)
    const read = () => (['filesForClients', 'Documents'] as const).map((name) => client.cache.collection(name).find().map((file) => file.name).sort())
    expect(read()).toEqual([['Todos'], ['Todos']])
    await expect(stranger.call('newAccessToDocument', foreign._id, client.id)).rejects.toMatchObject(refused('ya no existe'))
    await stranger.call('newAccessToDocument', hers._id, client.id)
    await expect.poll(read).toEqual([['Suyo', 'Todos'], ['Suyo', 'Todos']])
    await stranger.call('removeAccessToDocument', hers._id, client.id)
    await expect.poll(read).toEqual([['Todos'], ['Todos']])
  })
})

describe('Activity', () => {
  const day = (offset: number) => new Date(new Date().setHours(offset * 24, 0, 0, 0)).toISOString()

  it('finds the clients for whom nothing is planned', async () => {
    const coach = await member('professional', 'Nadia')
    const tasks: [name: string, event: object | undefined, isIdle: boolean][] = [
      ['Sin nada', undefined, true],
      ['Hoy', { date: day(0) }, false],
      ['Mañana', { date: day(1) }, false],
      ['Pasado', { date: day(-2) }, true],
      ['Borrada', { date: day(1), removed: true }, true],
      ['Libre', { date: day(0), type: 'registerActivity' }, true],
    ]
    for (const [name, event] of tasks) {
      const clientId = await absentClient(name, coach)
      if (event) await server.services.db.calEvents.insert({ clientId, type: 'workout', removed: false, ...event } as never)
    }
    await coach.call('archiveClient', await absentClient('Archivada', coach))
    const idle = await coach.call('getClientsWithoutPlanification')
    expect(idle.map(({ personalData }) => personalData.name)).toEqual(tasks.filter(([, , isIdle]) => isIdle).map(([name]) => name).sort())
    expect(idle[0]).toMatchObject({ subscriptionData: { plan_name: 'Invitado' } })
  })

  it('is told to the trainers only when it is stored', async () => {
    const client = await newClient('Sara', owner)
    const activity = { title: 'Pádel', date: day(0) }
    await client.call('registerActivityTaskForClient', client.id, activity)
    expect(await server.services.db.recentTasks.count({ clientId: client.id })).toBe(0)
    await server.services.db.calEvents.insert({ ...activity, clientId: client.id, type: 'registerActivity' } as never)
    await client.call('registerActivityTaskForClient', client.id, activity)
    expect(await server.services.db.recentTasks.find({ clientId: client.id })).toMatchObject([{ type: 'registerActivity', text: 'Pádel' }])
  })
})
