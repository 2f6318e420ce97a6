import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import type { Workout } from '@/collections/workouts'
import type { ServerCollection } from '@/server/database/schema'
import { openPush, type Notice } from '@/server/operations/push'
import type { Server } from '@/server/server'
import { testMember, testServer, unique } from './support'

type Member = Awaited<ReturnType<typeof testMember>>
type Who = 'owner' | 'mate' | 'stranger'

const pushed: [players: string[], notice: Notice][] = []
const longAgo = '2026-01-01T00:00:00.000Z'
const weight = 'nfdskjnfds83'

let server: Server
let owner: Member
/** A collaborator of the owner's team. */
let mate: Member
let stranger: Member
/** Trained by the owner and his collaborator. */
let client: Member
let people: Record<Who, Member>

beforeAll(async () => {
  server = await testServer()
  server.services.push.send = (...sent) => void pushed.push(sent)
  const products = [{ id: 'plan', name: 'Online', removed: false }]
  owner = await testMember(server, 'professional', 'Laura', { paymentsData: { products } })
  mate = await testMember(server, 'collaborator', 'Diego', { subscriptionData: { teamProfessional: owner.id } })
  stranger = await testMember(server, 'professional', 'Ajena')
  client = await testMember(server, 'client', 'Marta', trainee([mate.id]))
  people = { owner, mate, stranger }
})
afterAll(async () => {
  for (const { close } of [owner, mate, stranger, client]) close()
  await server.close()
})

/** A client of the owner's, assigned to these trainers. */
const trainee = (collaboratorId: string[]) => ({
  tags: ['b', 'a'],
  subscriptionData: {
    professionalId: owner.id,
    collaboratorId,
    compliance: { day: 100, week: 100, month: 100 },
    unreadPurchases: true,
    privateAddonsOffered: [{ addon: 'old', offerDate: longAgo }],
    sessionVouchers: [{ id: 'voucher', name: 'Bono', sessions: '5', consumedSessions: 2, createdAt: longAgo }],
  },
  evolution: { metrics: [{ id: weight, name: 'Peso corporal', unit: 'kg', current: '70' }] },
})

const read = (collection: ServerCollection, id: string) => server.services.db[collection].get(id) as Promise<object | undefined>
const insert = async (collection: ServerCollection, document: object) =>
  // Collections of every kind: the tables below say which fields matter.
  ((await server.services.db[collection].insert(document as never)) as { _id: string })._id

const exercises: Workout['exercises'] = [
  {
    type: 'simple', exerciseId: 'squat', name_provisional: 'Sentadilla', url_provisional: false, images_provisional: ['a'],
    sets: '4', target: '12', rest: '30', status: 'pending',
  },
  {
    type: 'superset', exerciseId: 'superset1', rounds: 3, status: 'pending',
    supersetExercises: [{
      supersetExerciseId: 'squat', supersetName_provisional: 'Sentadilla', supersetUrl_provisional: 'https://youtu.be/x',
      supersetImages_provisional: false, supersetTarget: '', supersetRest: '0',
    }],
  },
  { type: 'rest', exerciseId: 'rest1', rest: '30', status: 'pending' },
  { type: 'block', blockId: 'block1', titleBlock: 'Fin', status: 'pending' },
]
const workout = { name: 'Nuevo', description: 'Pierna', exercises }
const program = {
  name: 'Nuevo', description: '', weeksCounter: 1,
  program: { weeks: [{ weekNumber: 1, weekDays: [{ dayNumber: 1, dayTasks: [
    { id: 'a', title: 'Fuerza', type: 'workout', workout },
    { id: 'b', title: 'Correr', type: 'cardio', activity: 'Running', cardioText: '' },
    { id: 'c', title: 'Fotos', type: 'bodyPhoto' },
  ] }] }] },
}
const video = { name: 'Nuevo', url: 'https://youtu.be/x', description: '', tags: ['yoga'], visibility: -1 }
const product = { name: 'Nuevo', description: '', price: '25', visibleAllClients: 'no' }
const event = { title: 'Nuevo', details: '', date: longAgo, duration: -1, visibilityPublic: true }
const voucher = { name: 'Nuevo', sessions: '10', expirationDate: '2026-12-31' }
const foreign = { owner: 'me', team: 'me', ownerName: 'me', public: true, professionalId: 'me', hacked: 1 }

describe('documents of a team', () => {
  const everybody: Who[] = ['owner', 'mate', 'stranger']
  const team: Who[] = ['owner', 'mate']
  const author: Who[] = ['owner']

  /** Who may do it, and what the document then holds. */
  const changes: [name: string, ServerCollection, args: (id: string) => unknown[], Who[], after: object][] = [
    ['updateWorkout', 'workouts', (id) => [{ ...workout, ...foreign }, id], author, workout],
    ['removeWorkout', 'workouts', (id) => [id], author, { removed: true }],
    ['updateProgram', 'programs', (id) => [{ ...program, ...foreign }, id], author, program],
    ['removeProgram', 'programs', (id) => [id], author, { removed: true }],
    ['updateVideoSession', 'videoSessions', (id) => [{ ...video, ...foreign }, id], author, video],
    ['removeVideoSession', 'videoSessions', (id) => [id], author, { removed: true }],
    ['updateAddonProduct', 'addons', (id) => [id, { ...product, ...foreign }], author, { name: 'Nuevo', visibleAllClients: false }],
    ['daleteAddonProduct', 'addons', (id) => [id], author, { removed: true }],
    ['editCalEventProf', 'calEventsProf', (id) => [id, { ...event, ...foreign }], team, event],
    ['deleteCalEventProf', 'calEventsProf', (id) => [id], team, { removed: true }],
  ]

  it.each(changes)('%s', async (name, collection, args, allowed, after) => {
    const whose = { owner: owner.id, team: owner.id, ownerName: 'Laura Gil', public: false, professionalId: owner.id }
    for (const who of everybody) {
      const id = await insert(collection, { name: 'Viejo', removed: false, updatedAt: longAgo, ...whose })
      const before = await read(collection, id)
      const call = people[who].connection.call(name, args(id))
      if (!allowed.includes(who)) {
        await expect(call, who).rejects.toHaveProperty('reason')
        expect(await read(collection, id), who).toEqual(before)
        continue
      }
      await call
      const stored = await read(collection, id)
      expect(stored, who).toMatchObject({ ...whose, ...after })
      expect(stored, who).not.toHaveProperty('hacked')
      expect(stored, who).not.toHaveProperty('updatedAt', longAgo)
    }
  })

  const copies = [
    ['duplicateWorkout', 'workouts'],
    ['duplicateProgramWorkout', 'programs'],
    ['duplicateNutritionPlan', 'nutritionPlans'],
  ] as const

  it.each(copies)('%s gives the copier a private copy', async (name, collection) => {
    const item = { name: 'Base', description: 'Igual', removed: false, createdAt: longAgo }
    const ofTeam = await insert(collection, { ...item, owner: owner.id, team: owner.id, public: false })
    const ofCatalogue = await insert(collection, { ...item, ownerName: 'Korvana', public: true })
    await expect(stranger.call(name, ofTeam)).rejects.toHaveProperty('reason')
    for (const [{ id, call }, source, teamId, ownerName] of [
      [mate, ofTeam, owner.id, 'Diego Gil'],
      [stranger, ofCatalogue, stranger.id, 'Ajena Gil'],
    ] as const) {
      const copy = await read(collection, await call(name, source))
      expect(copy).toMatchObject({ name: 'Base - copia', description: 'Igual', owner: id, ownerName, team: teamId, public: false })
      expect(copy).not.toHaveProperty('createdAt', longAgo)
    }
  })

  it('are made in the name of the caller', async () => {
    const made = { owner: mate.id, team: owner.id, removed: false }
    const { db } = server.services
    await mate.connection.call('addProgramPrivate', [{ ...program, ...foreign }])
    await mate.connection.call('addVideoSessionPrivate', [{ ...video, ...foreign }])
    expect(await db.programs.findOne({ owner: mate.id, name: 'Nuevo' })).toMatchObject({ ...program, ...made, public: false })
    expect(await db.videoSessions.findOne({ owner: mate.id })).toMatchObject({ ...video, ...made, ownerName: 'Diego Gil' })
    expect(await read('calEventsProf', await mate.call('createCalEventProf', event))).toMatchObject({ ...event, ...made })
    const answer = await mate.call('addAddonProduct', { ...product, visibleAllClients: 'true' })
    expect(answer).toMatchObject({ professionalId: mate.id, visibleAllClients: true, removed: false })
    expect(await read('addons', answer._id)).toEqual(answer)
  })
})

describe('a client', () => {
  const stats = {
    chest: '', neck: '', shoulders: '', waist: '80', hips: '', leftBiceps: '', rightBiceps: '', leftForearm: '',
    rightForearm: '', leftThigh: '', rightThigh: '', leftCalf: '', rightCalf: '', metrics: {},
  }
  const bought = (fields: object) => ({ subscriptionData: fields })
  const changes: [name: string, args: (id: string) => unknown[], after: object][] = [
    ['addMultiTagsClient', (id) => [['a', 'Z'], [id]], { tags: ['Z', 'a', 'b'] }],
    ['removeOfferedAddon', (id) => [id, 'old'], bought({ privateAddonsOffered: [] })],
    ['clearUnreadPurchases', (id) => [id], bought({ unreadPurchases: false })],
    ['addSessionVoucherToClient', (id) => [id, voucher],
      bought({ sessionVouchers: [{ ...voucher, consumedSessions: 0 }, { id: 'voucher' }] })],
    ['updateVoucher', (id) => [id, 'voucher', voucher],
      bought({ sessionVouchers: [{ ...voucher, consumedSessions: 2, createdAt: longAgo }] })],
    ['removeSessionVoucherToClient', (id) => [id, 'voucher'], bought({ sessionVouchers: [] })],
    ['newBodyStats', (id) => [id, false, stats, longAgo], { evolution: { checks: [{ waist: '80' }] } }],
    ['newPhotosForClient', (id) => [id, 'front', null, 'back', false, longAgo],
      { evolution: { photos: [{ front: 'front', back: 'back' }] } }],
  ]

  it.each(changes)('%s: by his own trainers only', async (name, args, after) => {
    const [assigned, unassigned] = await Promise.all([
      insert('clients', { userId: unique('user'), ...trainee([mate.id]) }),
      insert('clients', { userId: unique('user'), ...trainee([]) }),
    ])
    const before = await read('clients', unassigned)
    for (const { connection } of [mate, stranger, client]) {
      await expect(connection.call(name, args(unassigned))).rejects.toHaveProperty('reason')
    }
    expect(await read('clients', unassigned)).toEqual(before)
    await Promise.all([owner.connection.call(name, args(unassigned)), mate.connection.call(name, args(assigned))])
    expect(await read('clients', unassigned)).toMatchObject(after)
    expect(await read('clients', assigned)).toMatchObject(after)
  })

  it('is not tagged when another one of the call is out of reach', async () => {
    const unassigned = await insert('clients', { userId: unique('user'), ...trainee([]) })
    await expect(mate.call('addMultiTagsClient', ['x'], [client.id, unassigned])).rejects.toHaveProperty('reason')
    expect(await read('clients', client.id)).toHaveProperty('tags', ['b', 'a'])
  })

  it('is offered a product of the team, and told so', async () => {
    await server.services.db.accounts.update(client.accountId, ({ logins }) => void (logins[0]!.player = 'phone'))
    const own = await owner.call('addAddonProduct', product)
    const foreignProduct = await stranger.call('addAddonProduct', product)
    await expect(mate.call('offerPrivateAddonToClient', client.id, foreignProduct._id)).rejects.toHaveProperty('reason')
    pushed.length = 0
    expect(await mate.call('offerPrivateAddonToClient', client.id, own._id)).toBe(1)
    expect(await read('clients', client.id)).toMatchObject(bought({ privateAddonsOffered: [{ addon: 'old' }, { addon: own._id }] }))
    expect(pushed).toMatchObject([[['phone'], { text: 'Nuevo', route: 'viewAddons' }]])
  })

  it('loses nothing when trainers and client write at once', async () => {
    const own = await testMember(server, 'client', 'Eva', trainee([mate.id]))
    const day = '2026-02-01T00:00:00.000Z'
    // All in one millisecond, which is what tells checks of one day apart.
    vi.useFakeTimers({ toFake: ['Date'] })
    await Promise.all([
      ...[owner, mate, own].flatMap(({ call }) => Array.from({ length: 5 }, () => call('newBodyStats', own.id, false, stats, day))),
      ...[owner, mate].flatMap(({ call, id }) => [
        call('addSessionVoucherToClient', own.id, voucher),
        call('addMultiTagsClient', [id], [own.id]),
      ]),
    ]).finally(() => vi.useRealTimers())
    const stored = await server.services.db.clients.get(own.id)
    const dates = stored!.evolution.checks!.map(({ date }) => date)
    expect(new Set(dates).size).toBe(15)
    expect(dates.every((date) => date.startsWith('2026-02-01T00:00:00.'))).toBe(true)
    expect(stored!.subscriptionData.sessionVouchers).toHaveLength(3)
    expect(stored!.tags).toHaveLength(4)
    await own.call('removeCheckForClient', own.id, dates[3]!)
    const left = (await server.services.db.clients.get(own.id))!.evolution.checks!
    expect(left.map(({ date }) => date)).toEqual(dates.filter((_, index) => index !== 3))
    own.close()
  })

  it('redeems each session of a voucher once, in the name of a trainer of the team', async () => {
    const personalData = { name: 'EVA', email: 'eva@example.com' }
    const id = await insert('clients', { userId: unique('user'), personalData, ...trainee([mate.id]) })
    const mails = vi.spyOn(server.services.mail, 'send')
    const stored = async () => (await server.services.db.clients.get(id))!.subscriptionData.sessionVouchers![0]!
    const session = (professionalId: string) => ({ sessionDate: longAgo, comment: '', professionalId })
    for (const professionalId of [stranger.id, owner.id]) {
      await expect(mate.call('redeemSessionVoucherToClient', id, 'voucher', session(professionalId))).rejects.toHaveProperty('reason')
    }
    const redeemed = await Promise.allSettled([
      owner.call('redeemSessionVoucherToClient', id, 'voucher', session(mate.id), true),
      owner.call('redeemSessionVoucherToClient', id, 'voucher', session(owner.id)),
      mate.call('redeemSessionVoucherToClient', id, 'voucher', session(mate.id)),
      mate.call('redeemSessionVoucherToClient', id, 'voucher', session(mate.id)),
    ])
    expect(redeemed.filter(({ status }) => status === 'rejected')).toHaveLength(1)
    expect((await stored()).redeemDates!.map(({ sessionNumber }) => sessionNumber)).toEqual([3, 4, 5])
    await expect.poll(() => mails.mock.calls).toMatchObject([
      [{ to: 'eva@example.com', text: expect.stringMatching(/¡Hola, Eva!.*«Bono».*Sesión \d de 5, 1 de enero de 2026/s) as string }],
    ])
    await mate.call('redeemSessionVoucherToClient', id, 'voucher', false)
    expect(await stored()).toMatchObject({ consumedSessions: 4, redeemDates: [{ sessionNumber: 3 }, { sessionNumber: 4 }] })
  })

  it('keeps the weight of the newest check, in their order', async () => {
    const id = await insert('clients', { userId: unique('user'), ...trainee([]) })
    const weigh = (day: string, value: string) =>
      owner.call('newBodyStats', id, false, { ...stats, metrics: { [weight]: value } }, `${day}T00:00:00.000Z`)
    const current = async () => (await server.services.db.clients.get(id))!.evolution.metrics[0]!.current
    await weigh('2026-03-10', '68')
    await weigh('2026-03-01', '72')
    expect(await current()).toBe('68')
    await weigh('2026-03-20', '')
    await weigh('2026-03-12', '67')
    expect(await current()).toBe('67')
    const { checks } = (await server.services.db.clients.get(id))!.evolution
    expect(checks!.map(({ date }) => date.slice(8, 10))).toEqual(['20', '12', '10', '01'])
  })

  it('completes the task that asked for a check: his trainers see it', async () => {
    const today = new Date(new Date().setHours(0, 0, 0, 0)).toISOString()
    const planned = { clientId: client.id, title: 'Medidas', date: today, completed: false, removed: false }
    const task = await insert('calEvents', { ...planned, type: 'bodyStats' })
    await insert('calEvents', { ...planned, type: 'workout' })
    await insert('calEvents', { ...planned, type: 'registerActivity', completed: true })
    const foreignTask = await insert('calEvents', { ...planned, clientId: 'other', type: 'bodyStats' })
    const before = await read('clients', client.id)
    await expect(client.call('newBodyStats', client.id, foreignTask, stats)).rejects.toHaveProperty('reason')
    expect(await read('clients', client.id)).toEqual(before)

    await client.call('newBodyStats', client.id, task, stats)
    expect(await read('calEvents', task)).toMatchObject({ completed: true, result: { waist: '80' } })
    const { compliance } = (await server.services.db.clients.get(client.id))!.subscriptionData
    expect(compliance).toMatchObject({ day: 50, week: 50, month: 50, lastCalEventCompleted: expect.any(String) as string })
    const feed = await server.services.db.recentTasks.find({ clientId: client.id })
    expect(feed).toMatchObject([{ professionalId: owner.id, type: 'bodyStats', text: 'Medidas' }])
  })
})

describe('the own record', () => {
  const metric = { id: 'pulse', name: 'Pulso', unit: 'ppm', date: longAgo }
  const changes: [name: string, args: unknown[], after: object][] = [
    ['newCustomMetricForProfessional', [metric], { customMetrics: [metric] }],
    ['deleteCustomMetricForProfessional', ['pulse'], { customMetrics: [] }],
    ['chatPreferences', ['no'], { preferences: { chat: { withAll: 'no' } } }],
    ['chatWelcomeMsg', ['¡Hola!'], { preferences: { chat: { withAll: 'no', welcomeMsg: '¡Hola!' } } }],
    ['chatWelcomeMsg', [''], { preferences: { chat: { withAll: 'no', welcomeMsg: false } } }],
    ['printConfig', [true, false], { preferences: { chat: { withAll: 'no' }, print: { workout: true, nutriPlan: false } } }],
    ['notifyConfig', [true], { preferences: { notify: { calEvent: true } } }],
    ['insertPixelAds', [' 123 '], { personalData: { adsPixel: '123' } }],
    ['deletePixelAds', [], { personalData: { adsPixel: '' } }],
    ['insertPixelFb', ['456'], { personalData: { fbPixel: '456' } }],
    ['deletePixelFb', [], { personalData: { fbPixel: '' } }],
    ['updateRemovedPlanField', ['plan'], { paymentsData: { products: [{ id: 'plan', name: 'Online', removed: true }] } }],
  ]

  it.each(changes)('%s %j', async (name, args, after) => {
    const others = await Promise.all([read('professionals', mate.id), read('professionals', stranger.id)])
    await owner.connection.call(name, args)
    expect(await read('professionals', owner.id)).toMatchObject(after)
    expect(await Promise.all([read('professionals', mate.id), read('professionals', stranger.id)])).toEqual(others)
    await expect(client.connection.call(name, args)).rejects.toHaveProperty('reason')
  })

  it('keeps scripts out of pixel ids', async () => {
    await expect(owner.call('insertPixelFb', `1');alert('1`)).rejects.toHaveProperty('reason')
  })

  it('names the marketing account, whose key stays with the server', async () => {
    const closings = [await owner.subscribe('account'), await owner.subscribe('professionalProfile', owner.accountId)]
    const shown = () => owner.cache.collection('professionals').get(owner.id)?.personalData.activeCampaign
    const wrong = [
      '', 'http://a.api-us1.com', 'https://127.0.0.1/a.api-us1.com', 'https://a.api-us1.com.evil.example',
      'https://a.api-us1.com@evil.example', 'https://a.api-us1.com:22/',
    ]
    for (const address of wrong) {
      await expect(owner.call('insertActiveCampaign', address, 'clave'), address).rejects.toHaveProperty('reason')
    }
    const saved = owner.call('insertActiveCampaign', 'https://estudio.api-us1.com/', 'clave-secreta')
    await Promise.resolve()
    expect(shown()).toEqual({ URL: 'https://estudio.api-us1.com' })
    await saved
    expect(shown()).toEqual({ URL: 'https://estudio.api-us1.com' })
    expect(JSON.stringify(await read('professionals', owner.id))).not.toContain('clave-secreta')
    const { db, secretKey } = server.services
    const { activeCampaignKey = '' } = (await db.secrets.get(owner.id)) ?? {}
    expect(activeCampaignKey).not.toContain('clave-secreta')
    expect(secretKey.decrypt(activeCampaignKey)).toBe('clave-secreta')
    await owner.call('deleteActiveCampaign')
    expect(await db.secrets.get(owner.id)).not.toHaveProperty('activeCampaignKey')
    expect((await db.professionals.get(owner.id))?.personalData.activeCampaign).toEqual({})
    closings.forEach((close) => close())
  })
})

describe('messages', () => {
  const conversations = (clientId: string) => server.services.db.conversations.find({ clientId })

  it('of two who write at once are one conversation, and ring the phone', async () => {
    const own = await testMember(server, 'client', 'Marta', trainee([mate.id]))
    await server.services.db.accounts.update(own.accountId, ({ logins }) => void (logins[0]!.player = 'phone'))
    pushed.length = 0
    // Both have found no conversation before either of them makes one.
    let looking = 2
    let go = () => {}
    const bothHaveLooked = new Promise<void>((resolve) => (go = resolve))
    const look = vi.spyOn(server.services.db.conversations, 'findOne').mockImplementation(async () => {
      if (!--looking) go()
      await bothHaveLooked
      return undefined
    })
    await Promise.all([mate.call('addMessage', '¡Hola!', own.id, 'clients'), own.call('addMessage', '¿Qué tal?', mate.id)])
    look.mockRestore()
    const [conversation, ...more] = await conversations(own.id)
    expect(more).toEqual([])
    expect(conversation).toMatchObject({ professionalId: mate.id, clientName: 'Marta Gil', professionalName: 'Diego Gil', active: true })
    expect(pushed).toEqual([[['phone'], { heading: '💬Diego Gil', text: '¡Hola!', route: 'Chat' }]])

    const note = { type: 'audio', id: 'note', duration: '00:07' } as const
    await own.call('addMessage', note, mate.id)
    expect(await conversations(own.id)).toMatchObject([{ type: 'audio', lastMessageText: note, clientRead: true, professionalRead: false }])
    expect(await read('professionals', mate.id)).toMatchObject({ notifications: { chat: true } })
    await mate.call('addMessage', 'Vale', own.id, 'clients', true)
    const [after] = await conversations(own.id)
    expect(after).toMatchObject({ lastMessageText: 'Vale', clientRead: false, professionalRead: true })
    expect(after).not.toHaveProperty('type')
    expect(pushed).toHaveLength(1)
    const messages = await server.services.db.messages.find({ 'from._id': own.id })
    expect(messages.map(({ content, type }) => [content, type])).toEqual(expect.arrayContaining([['¿Qué tal?', undefined], ['note', 'audio']]))
    own.close()
  })

  it('go within a team, and to nobody else', async () => {
    const known = await insert('conversations', { managerId: owner.id, collaboratorId: mate.id })
    await owner.call('addMessage', 'Reunión', mate.id, 'team')
    await mate.call('addMessage', 'Voy', owner.id, 'team')
    expect(await server.services.db.conversations.find({ managerId: owner.id })).toMatchObject([
      { _id: known, lastMessageText: 'Voy', collaboratorRead: true, managerRead: false },
    ])
    const refused: [Member, string, ('clients' | 'team')?][] = [
      [stranger, client.id, 'clients'],
      [stranger, mate.id, 'team'],
      [mate, stranger.id, 'team'],
      [client, stranger.id],
      [owner, client.id],
    ]
    const before = await server.services.db.messages.count({})
    for (const [{ call }, partner, tab] of refused) {
      await expect(call('addMessage', 'Hola', partner, tab)).rejects.toHaveProperty('reason')
    }
    expect(await server.services.db.messages.count({})).toBe(before)
  })

  it('ring phones by the push service, which names the screen to open', async () => {
    const received: unknown[] = []
    const service = createServer((request, response) => {
      let body = ''
      request.on('data', (part: Buffer) => (body += part.toString()))
      request.on('end', () => {
        received.push([request.headers.authorization, JSON.parse(body)])
        response.end()
      })
    })
    await new Promise<void>((resolve) => void service.listen(0, '127.0.0.1', resolve))
    const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
    openPush({ PUSH_APP_ID: 'app', PUSH_KEY: 'clave' }, address).send(['phone'], { heading: '💬Ana', text: 'Hola', route: 'Chat' })
    await expect.poll(() => received).toMatchObject([
      ['Key clave', { app_id: 'app', include_subscription_ids: ['phone'], headings: { en: '💬Ana' }, data: { flowrouter: { route: 'Chat' } } }],
    ])
    service.close()
  })
})

describe('on the page', () => {
  it('a change shows at once, and is taken back when the server refuses it', async () => {
    const closings = [await owner.subscribe('account'), await owner.subscribe('professionalProfile', owner.accountId)]
    const names = () => owner.cache.collection('professionals').get(owner.id)?.customMetrics?.map(({ name }) => name) ?? []
    const before = names()
    const metric = (name: string) => ({ id: unique('metric'), name, unit: 'kg', date: longAgo })

    let answered = false
    const saved = owner.call('newCustomMetricForProfessional', metric('Cintura')).then(() => (answered = true))
    await Promise.resolve()
    expect([names(), answered]).toEqual([[...before, 'Cintura'], false])
    await saved
    expect(names()).toEqual([...before, 'Cintura'])

    const tooLong = 'x'.repeat(1000)
    const refused = owner.call('newCustomMetricForProfessional', metric(tooLong))
    await Promise.resolve()
    expect(names()).toContain(tooLong)
    await expect(refused).rejects.toHaveProperty('reason')
    expect(names()).toEqual([...before, 'Cintura'])
    closings.forEach((close) => close())
  })

  it('nobody can ask for what is left to the server', async () => {
    for (const name of ['NtfGeneric', 'recalculateComplianceClient', 'insertRecentTask']) {
      await expect(owner.connection.call(name, [client.id])).rejects.toHaveProperty('reason', 'Esta operación no existe.')
    }
  })
})
