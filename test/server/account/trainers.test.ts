import { expect, it } from 'vitest'
import { fieldsOf, unique } from '../support'
import { type Member, testTeam } from '../team'

const subdomain = unique('marca').toLowerCase()

/** Gives owner and collaborator the same fields, so that the lists below show what is left out on purpose. */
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

const lastActivity = '2026-01-02T00:00:00.000Z'
const { db, owner, collaborator, client, newOwner, newClient, visitor } = await testTeam({
  owner: { ...trainer({ subdomain }), subscriptionData: { compliance } },
  collaborator: { ...trainer({}), subscriptionData: { compliance, lastActivity } },
})
const people = { owner, collaborator, client, visitor: visitor() }

const visitorsBrand =
  '_id; landingInfo; paymentsData: products stripe_user_id; '
  + 'personalData: adsPixel business colorBackground colorText fbPixel images linkToStores subdomain'
const brandAndName = 'personalData: business colorBackground colorText images linkToStores name subdomain surname'

/** The fields of a trainer that each publication sends, and to whom. */
const published: [name: string, to: keyof typeof people, of: 'owner' | 'collaborator', fields: string][] = [
  ['exposedProfessionalBySubdomain', 'visitor', 'owner', visitorsBrand],
  ['profesionalExposedLanding', 'visitor', 'owner', visitorsBrand],
  [
    'professionalProfile', 'owner', 'owner',
    '_id; appFooterType; bookingPreferences: bookSince; calculatedClients: activeClientsPay; clientTags; '
    + 'consents: terms; createdAt; customMetrics; exerciseTags; forms; guestId; landingInfo; notifications: chat; '
    + 'paymentsData: maxActiveClients products stripe_user_id; '
    + 'personalData: activeCampaign adsPixel birthdate business businessNumber colorBackground colorText '
    + 'description email fbPixel images linkToStores name phone subdomain surname; '
    + 'preferences: chat notify print; subscriptionData: compliance; userId; zoomData: connected',
  ],
  [
    'singleProfessionalForClient', 'client', 'owner',
    '_id; appFooterType; bookingPreferences: bookSince; paymentsData: products stripe_user_id; '
    + `${brandAndName}; preferences: print`,
  ],
  [
    'singleProfessionalForCollaborator', 'collaborator', 'owner',
    `_id; clientTags; customMetrics; forms; paymentsData: products stripe_user_id; ${brandAndName}`,
  ],
  ['singleCollaboratorForClient', 'client', 'collaborator', '_id; personalData: images name surname'],
]

/** Returns the arguments by which this publication finds the record. */
function argumentsFor(name: string, accountId: string): string[] {
  if (name.startsWith('single')) return []
  return [name.includes('xposed') ? subdomain : accountId]
}

it.each(published)('%s sends the %s only those fields of the %s that are needed', async (name, to, of, fields) => {
  const [page, person] = [people[to], people[of]]
  const close = await page.subscribe(name as never, ...(argumentsFor(name, person.accountId) as never[]))
  const records = page.cache.collection('professionals').find()
  expect(records.map(({ _id }) => _id)).toEqual([person.id])
  expect(fieldsOf(records[0])).toBe(fields)
  close()
})

it('Members of a team get only those fields of each other that they need', async () => {
  expect(fieldsOf(await collaborator.call('findTeamProf', owner.id))).toBe(
    `_id; clientTags; customMetrics; forms; paymentsData: products stripe_user_id; ${brandAndName}`,
  )
  const team = await owner.call('allCollaborators', owner.accountId)
  expect(team.map(fieldsOf)).toEqual([
    '_id; calculatedClients: activeClientsGuest activeClientsPay; createdAt; '
    + 'personalData: email images name surname; subscriptionData: compliance lastActivity',
  ])
})

it('The number of a trainer\'s clients is updated when he opens the app', async () => {
  await newClient('Ana')
  await newClient('Archivada', [collaborator], { subscriptionData: { archived: true } })
  for (const [trainer, numberOfClients] of [[owner, 2], [collaborator, 1]] as const) {
    await trainer.call('registerActivityInApp', trainer.accountId, 'Browser', '1.0.0_7', 'Europe/Madrid')
    expect(await db.professionals.get(trainer.id)).toMatchObject({ subscriptionData: { numberOfClients } })
  }
})

it('Plans that were withdrawn are shown only to people who have their link or were offered them', async () => {
  const { cache, subscribe } = visitor()
  const brand = unique('planes')
  const plan = (id: string, removed: boolean) => ({ id, name: id, price: 50, frecuency: '1', removed })
  const products = [plan('Mensual', false), plan('Antiguo', true), plan('Oferta', true), plan('Anual', false)]
  const seller = await newOwner('Vera', { personalData: { subdomain: brand }, paymentsData: { products } })
  const plansOf = (page: Pick<Member, 'cache'>) =>
    page.cache.collection('professionals').get(seller.id)?.paymentsData?.products?.map(({ id }) => id)

  const close = await subscribe('exposedProfessionalBySubdomain', brand)
  expect(plansOf({ cache })).toEqual(['Mensual', 'Anual'])
  await seller.call('updateRemovedPlanField', 'Mensual')
  await expect.poll(() => plansOf({ cache })).toEqual(['Anual'])
  close()
  await subscribe('exposedProfessionalBySubdomain', brand, 'Antiguo')
  expect(plansOf({ cache })).toEqual(['Antiguo', 'Anual'])

  const guest = await newClient('Eva', [], { subscriptionData: { offeredPlans: [{ plan: 'Oferta' }] } }, seller)
  await guest.subscribe('singleProfessionalForClient')
  expect(plansOf(guest)).toEqual(['Oferta', 'Anual'])
})
