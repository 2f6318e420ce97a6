import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { longWork } from '@/server/platform/outbox'
import { testMember, type TestPage, testServer } from '../support'

type Member = Awaited<ReturnType<typeof testMember>>

let server: Awaited<ReturnType<typeof testServer>>
let laura: Member
let other: Member
const pages: TestPage[] = []

beforeAll(async () => {
  server = await testServer()
  laura = await testMember(server, 'professional', 'Laura', { exerciseTags: ['Yoga'] })
  other = await testMember(server, 'professional', 'Eva')
  pages.push(laura, other)
})
afterAll(async () => {
  for (const page of pages) page.close()
  await server.close()
})

const answers = { name: ' Laura ', surname: 'Vidal', phone: '600', birthdate: '1987-03-21', mode: 'hybrid' } as const
const record = () => server.services.db.professionals.get(laura.id)

let uploads = 0
async function picture(type: 'logo' | 'profilePhoto', { id }: Member): Promise<string> {
  const createdAt = new Date(uploads++).toISOString()
  const meta = { type, professionalId: id, createdAt }
  return (await server.services.db.Images.insert({ name: 'a.png', size: 1, type: 'image/png', meta }))._id
}

it('A year of birth of two digits is refused', async () => {
  await expect(laura.call('updateProfessionalProfile', { ...answers, birthdate: '0090-03-21' }, undefined, undefined))
    .rejects.toMatchObject({ reason: expect.stringContaining('No podemos aceptarlo') })
})

it('A trainer changes his own profile, and only the pictures chosen last are kept', async () => {
  const { db } = server.services
  const chat = { professionalId: laura.id, clientId: 'c', professionalName: 'Laura Gil', active: true }
  const { _id: conversation } = await db.conversations.insert(chat as never)
  const made = { name: 'Pierna', owner: laura.id, ownerName: 'Laura Gil', team: laura.id }
  const { _id: workout } = await db.workouts.insert(made as never)
  const photo = await picture('profilePhoto', laura)
  const tried = await picture('logo', laura)
  const logo = await picture('logo', laura)
  const othersLogo = await picture('logo', other)
  await laura.call('updateProfessionalProfile', { ...answers, colorBackground: '#A159FF' }, photo, tried)
  // Contains only texts: the server asks before it overwrites those changed by others, but simply replaces a colour.
  const seen = { name: 'Laura', surname: 'Vidal', phone: '600', birthdate: '1987-03-21' }
  const changed = { ...answers, description: 'Entreno', colorBackground: '#112233' }
  await laura.call('updateProfessionalProfile', changed, undefined, logo, seen)

  expect(await record()).toMatchObject({
    personalData: {
      name: 'Laura', email: laura.email, phone: '600', description: 'Entreno', colorBackground: '#112233',
      images: { profileId: photo, logoId: logo },
    },
    subscriptionData: { mode: 'hybrid' },
  })
  const kept = await Promise.all([photo, tried, logo, othersLogo].map(async (id) => !!(await db.Images.get(id))))
  expect(kept).toEqual([true, false, true, true])
  const told = { professionalName: 'Laura Vidal', professionalImage: photo }
  expect(await db.conversations.get(conversation)).toMatchObject(told)
  expect(await db.workouts.get(workout)).toMatchObject({ ownerName: 'Laura Vidal' })

  await db.exercises.insert({ name: 'Salto', tags: ['Comba'], public: true, removed: false } as never)
  await laura.call('settingTagsExercises', laura.id)
  expect((await record())?.exerciseTags).toEqual(expect.arrayContaining(['Yoga', 'Comba', 'pierna']))
})

it('A trainer\'s new name is written to a large library in steps, which continue after a crash', async () => {
  const { db } = server.services
  const made = { name: 'Año', owner: other.id, ownerName: 'Otra Gil', team: other.id }
  for (const _id of ['year-1', 'year-2', 'year-3']) await db.programs.insert({ ...made, _id } as never)
  const signed = () => db.programs.count({ owner: other.id, ownerName: 'Otra Vidal' })
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const breaking = vi.spyOn(Object.getPrototypeOf(db.deliveries), 'remove').mockRejectedValueOnce(new Error('Apagón'))
  await other.call('updateProfessionalProfile', { name: 'Otra', surname: 'Vidal' })
  for (const spy of [logged, breaking]) spy.mockRestore()
  expect(await signed()).toBe(2)
  await longWork.jobs.finishDeliveries.run(server.services, new Date())
  expect(await signed()).toBe(3)
})

it('Nobody can change the profile of somebody else, or use his pictures', async () => {
  const records = () => Promise.all([laura, other].map(({ id }) => server.services.db.professionals.get(id)))
  const before = await records()
  const photo = await picture('profilePhoto', laura)
  const theme = { professionalId: laura.id, colorBackground: '#000000', colorText: '#ffffff' }
  const attempts = [
    () => other.call('updateProfessionalProfile', { ...answers, professionalId: laura.id }),
    () => other.call('updateTheme', theme),
    () => other.call('settingTagsExercises', laura.id),
    () => other.call('updateProfessionalProfile', answers, photo),
    // A profile photo cannot be used as the logo.
    () => laura.call('updateProfessionalProfile', answers, undefined, photo),
    () => laura.call('updateTheme', { ...theme, colorText: 'red;}' }),
  ]
  for (const attempt of attempts) await expect(attempt()).rejects.toHaveProperty('reason')
  expect(await records()).toEqual(before)
})
