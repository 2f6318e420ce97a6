import { expect, test } from 'vitest'
import { featuresOf, firstLanding } from '@/both/landing/record'
import { unique } from '../support'
import { longAgo, refused, testTeam } from '../team'

const subdomain = unique('estudio')
const { db, owner, stranger, client, insert, visitor } = await testTeam({ owner: { personalData: { subdomain } } })

const picture = (meta: object) =>
  insert('Images', { name: 'foto', type: 'image/png', size: 1, meta: { team: owner.id, createdAt: longAgo, ...meta } })
const own = await picture({ type: 'landingPhoto', professionalId: owner.id })
const foreign = await picture({ type: 'landingPhoto', professionalId: stranger.id })
const body = await picture({ type: 'bodyPhoto', professionalId: owner.id, clientId: client.id })

const pageWith = (transformation1: string, transformation2 = '', transformation3 = '') =>
  ({ ...firstLanding(), transformations: { transformation1, transformation2, transformation3 } })

test.each([['a client\'s body', body], ['another trainer\'s page', foreign]])('A photo of %s is refused', (_, id) =>
  expect(owner.call('updateLandingPage', pageWith(id), owner.id)).rejects.toMatchObject(refused('la imagen')))

test('A visitor sees the saved photos at once, but no others to which the page refers', async () => {
  const page = visitor()
  await page.subscribe('transformationImg', subdomain)
  const shown = () => page.cache.collection('Images').find().map(({ _id }) => _id)
  expect(shown()).toEqual([])

  await db.professionals.update(owner.id, (trainer) => void (trainer.landingInfo = pageWith(own, foreign, body)))
  await expect.poll(shown).toEqual([own])

  await owner.call('updateLandingPage', pageWith(''), owner.id)
  await expect.poll(shown).toEqual([])
})

test('Two devices can edit the page without losing changes, and overwrite no text without a question', async () => {
  const begun = pageWith('')
  await owner.call('updateLandingPage', begun, owner.id)
  const save = (changes: object, known: typeof begun | null = begun) =>
    owner.call('updateLandingPage', { ...begun, ...changes }, owner.id, known)
  await save({ h1: 'Del móvil', transformations: { transformation2: own } })
  await save({ h2: 'Del escritorio', transformations: { transformation3: own } })
  const shown = async () => (await db.professionals.get(owner.id))?.landingInfo
  expect(await shown()).toMatchObject({
    h1: 'Del móvil', h2: 'Del escritorio', transformations: { transformation2: own, transformation3: own },
  })

  const faq = { ...begun.faq, one: { q: '¿Y tú?', a: '' } }
  await save({ faq })
  for (const late of [{ h1: 'Tarde' }, { faq: { ...faq, h1: 'Tarde' } }]) {
    await expect(save(late)).rejects.toMatchObject(refused('otros cambios'))
  }
  await save({ h1: 'Tarde' }, null)
  expect(await shown()).toMatchObject({ h1: 'Tarde' })
})

test('A column shows the current price of its product, even after a save from an editor opened before', async () => {
  const written = { name: 'Valoración', description: 'Postural', visibleAllClients: 'true' }
  const { _id } = await owner.call('addAddonProduct', { ...written, price: '50' })
  const plan = { ...written, id: _id, price: '50', frecuency: '-1', stripePlan: '', stripeProduct: '' } as const
  const column = { ...featuresOf([]), plan, name: '', oldPrice: '', recommended: false }
  const page = { ...pageWith(''), pricing: [column] }
  const shown = async () => (await db.professionals.get(owner.id))?.landingInfo?.pricing

  await owner.call('updateLandingPage', page, owner.id)
  await owner.call('updateAddonProduct', _id, { ...written, price: '60' })
  expect(await shown()).toMatchObject([{ plan: { price: '60' } }])
  await owner.call('updateLandingPage', page, owner.id)
  expect(await shown()).toMatchObject([{ plan: { price: '60' } }])

  // No conflict: the editor was opened with the page as it is published.
  await owner.subscribe('professionalProfile', owner.accountId)
  const { transformations = {}, ...seen } = owner.cache.collection('professionals').get(owner.id)!.landingInfo!
  const known = { ...seen, transformations }
  await owner.call('updateLandingPage', { ...known, pricing: [{ ...column, name: 'Primera' }] }, owner.id, known)
  expect(await shown()).toMatchObject([{ name: 'Primera' }])
})
