import { afterAll, beforeAll, expect, it } from 'vitest'
import { isRecord } from '@/both/selector'
import { testMember, testPage, testServer, unique } from './support'

type Member = Awaited<ReturnType<typeof testMember>>

let server: Awaited<ReturnType<typeof testServer>>
const members: Record<'owner' | 'collaborator' | 'client' | 'otherClient', Member> = {} as never
let visitor: ReturnType<typeof testPage>
const subdomain = unique('marca').toLowerCase()

/** Owner and collaborator have the same fields, so that each list below says what is left out on purpose. */
const trainer = (more: object) => ({
  guestId: 'g',
  personalData: {
    name: 'Laura', surname: 'Vidal', email: 'laura@example.com', phone: '600', birthdate: '1990-01-01',
    description: 'd', business: 'VIDAL', businessNumber: '1-5', images: { profileId: 'p', logoId: 'l' },
    colorBackground: '#0f766e', colorText: '#ffffff', linkToStores: { android: 'a' },
    adsPixel: '1', fbPixel: '2', activeCampaign: { URL: 'u' }, ...more,
  },
  preferences: { chat: { withAll: 'no' }, print: { workout: true }, notify: { calEvent: true } },
  bookingPreferences: { bookSince: 'all' },
  appFooterType: 'sessions',
  customMetrics: [{ id: 'm' }], clientTags: ['t'], exerciseTags: ['t'], forms: [{ name: 'f' }],
  paymentsData: { stripe_user_id: 's', products: [{ id: 'p' }], maxActiveClients: 5 },
  landingInfo: { h1: 'h' },
  calculatedClients: { activeClientsPay: 1 },
  zoomData: { connected: true, refresh_token: 'SECRETO' },
  notifications: { chat: true }, consents: { terms: true },
  internal: 'SECRETO',
})
const compliance = { day: 100, week: 100, month: 100 }

beforeAll(async () => {
  server = await testServer()
  const trainerOf = (subscriptionData: object, more = {}) => ({ ...trainer(more), subscriptionData })
  const owner = await testMember(server, 'professional', 'Laura', trainerOf({ compliance }, { subdomain }))
  const inTeam = { teamProfessional: owner.id, compliance, lastActivity: '2026-01-02T00:00:00.000Z' }
  const collaborator = await testMember(server, 'collaborator', 'Diego', trainerOf(inTeam))
  const client = (collaboratorId: string[]) =>
    testMember(server, 'client', 'Marta', {
      imgId: 'i', tags: ['t'], nutrition: { plan: [] }, notifications: { chat: true },
      evolution: { height: '170', metrics: [{ id: 'm' }], checks: [], photos: [] },
      subscriptionData: { professionalId: owner.id, collaboratorId },
      internal: 'SECRETO',
    })
  const clients = { client: await client([collaborator.id]), otherClient: await client([]) }
  Object.assign(members, { owner, collaborator, ...clients })
  visitor = testPage(server)
})
afterAll(async () => {
  for (const page of [...Object.values(members), visitor]) page.close()
  await server.close()
})

/** The fields of a record, those of its parts behind a colon, in alphabetical order. */
function fieldsOf(record: object | undefined): string {
  const parts = Object.entries(record ?? {}).map(([name, value]) => {
    const inner = isRecord(value) && name !== 'landingInfo' ? Object.keys(value).sort().join(' ') : ''
    return inner ? `${name}: ${inner}` : name
  })
  return parts.sort().join('; ')
}

const visitorsBrand =
  '_id; landingInfo; paymentsData: products stripe_user_id; ' +
  'personalData: adsPixel business colorBackground colorText fbPixel images linkToStores subdomain'
const brandAndName = 'personalData: business colorBackground colorText images linkToStores name subdomain surname'

/** What is published of whom, to whom. */
const published: [name: string, to: keyof typeof members | 'visitor', of: keyof typeof members, fields: string][] = [
  ['exposedProfessionalBySubdomain', 'visitor', 'owner', visitorsBrand],
  ['profesionalExposedLanding', 'visitor', 'owner', visitorsBrand],
  [
    'professionalProfile', 'owner', 'owner',
    '_id; appFooterType; bookingPreferences: bookSince; calculatedClients: activeClientsPay; clientTags; ' +
    'consents: terms; createdAt; customMetrics; exerciseTags; forms; guestId; landingInfo; notifications: chat; ' +
    'paymentsData: maxActiveClients products stripe_user_id; ' +
    'personalData: activeCampaign adsPixel birthdate business businessNumber colorBackground colorText ' +
    'description email fbPixel images linkToStores name phone subdomain surname; ' +
    'preferences: chat notify print; subscriptionData: compliance; userId; zoomData: connected',
  ],
  [
    'singleProfessionalForClient', 'client', 'owner',
    '_id; appFooterType; bookingPreferences: bookSince; paymentsData: products stripe_user_id; ' +
    `${brandAndName}; preferences: print`,
  ],
  ['singleCollaboratorForClient', 'client', 'collaborator', '_id; personalData: images name surname'],
  [
    'clientProfileByUserIdBasic', 'client', 'client',
    '_id; createdAt; evolution: height; imgId; notifications: chat; personalData: email name surname; ' +
    'subscriptionData: collaboratorId professionalId; tags; userId',
  ],
  ...(['owner', 'collaborator'] as const).map((to): [string, typeof to, 'client', string] => [
    'clientProfileByID', to, 'client',
    '_id; createdAt; evolution: checks height metrics photos; imgId; notifications: chat; nutrition: plan; ' +
    'personalData: email name surname; subscriptionData: collaboratorId professionalId; tags; userId',
  ]),
]

/** Each publication names a record in its own way. */
const argumentsFor = (name: string, { id, accountId }: Member): string[] => {
  if (name.startsWith('single')) return []
  if (name.includes('xposed')) return [subdomain]
  return [name === 'clientProfileByID' ? id : accountId]
}

it.each(published)('publishes by %s to the %s of the %s no more than needed', async (name, to, of, fields) => {
  const page = to === 'visitor' ? visitor : members[to]
  const person = members[of]
  const close = await page.subscribe(name as never, ...(argumentsFor(name, person) as never[]))
  const records = page.cache.collection(of.endsWith('lient') ? 'clients' : 'professionals').find()
  expect(records.map(({ _id }) => _id)).toEqual([person.id])
  expect(fieldsOf(records[0])).toBe(fields)
  close()
})

it('gives nothing for the id of somebody else in the same team', async () => {
  const { owner, collaborator, client, otherClient } = members
  await collaborator.subscribe('professionalProfile', owner.accountId)
  await collaborator.subscribe('clientProfileByID', otherClient.id)
  await client.subscribe('clientProfileByUserIdBasic', otherClient.accountId)
  await client.subscribe('clientProfile', otherClient.accountId)
  await client.subscribe('clientProfileByID', client.id)
  for (const { cache } of [collaborator, client]) {
    expect([...cache.collection('professionals').find(), ...cache.collection('clients').find()]).toEqual([])
  }
  const refused = { reason: 'No tienes permiso para hacer esto.' }
  await expect(collaborator.call('findTeamProf', collaborator.id)).rejects.toMatchObject(refused)
  await expect(collaborator.call('allCollaborators', collaborator.accountId)).rejects.toMatchObject(refused)
})

it('tells a team what its members need of each other', async () => {
  const { owner, collaborator } = members
  expect(fieldsOf(await collaborator.call('findTeamProf', owner.id))).toBe(
    `_id; clientTags; customMetrics; forms; paymentsData: products stripe_user_id; ${brandAndName}`,
  )
  const team = await owner.call('allCollaborators', owner.accountId)
  expect(team.map(fieldsOf)).toEqual([
    '_id; calculatedClients: activeClientsGuest activeClientsPay; createdAt; ' +
    'personalData: email images name surname; subscriptionData: compliance lastActivity',
  ])
})

it('gives a trainer his own conversation with a client alone', async () => {
  const { owner, collaborator, client } = members
  const { db } = server.services
  const at = '2026-01-01T00:00:00.000Z'
  const names = { clientName: 'Marta', professionalName: 'Laura', lastMessageText: 'SECRETO' }
  const summary = { clientId: client.id, active: true, lastMessageDate: at, updatedAt: at, ...names }
  const [own] = await Promise.all(
    [owner, collaborator].map(({ id }) => db.conversations.insert({ ...summary, professionalId: id })),
  )
  await owner.subscribe('conversationWithClient', client.id)
  expect(owner.cache.collection('conversations').find()).toEqual([{ _id: own!._id, clientId: client.id, active: true }])
})
