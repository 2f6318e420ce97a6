import { expect, test } from 'vitest'
import { firstLanding } from '@/both/landing/record'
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

test.each([['a client\'s body', body], ['another trainer\'s page', foreign]])('a photo of %s is refused', (_, id) =>
  expect(owner.call('updateLandingPage', pageWith(id), owner.id)).rejects.toMatchObject(refused('la imagen')))

test('a visitor follows the saved photos, and gets no other that a slot names', async () => {
  const page = visitor()
  await page.subscribe('transformationImg', subdomain)
  const shown = () => page.cache.collection('Images').find().map(({ _id }) => _id)
  expect(shown()).toEqual([])

  await db.professionals.update(owner.id, (trainer) => void (trainer.landingInfo = pageWith(own, foreign, body)))
  await expect.poll(shown).toEqual([own])

  await owner.call('updateLandingPage', pageWith(''), owner.id)
  await expect.poll(shown).toEqual([])
})
