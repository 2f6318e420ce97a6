import { expect, it } from 'vitest'
import { catalogue, completeCatalogue } from '@/server/training/catalogue'
import { refused, testTeam } from '../team'

const { server, db, owner, collaborator, stranger, insert } = await testTeam()
await completeCatalogue(server.services)

const exercise = (name: string, tags: string[] = []) =>
  ({ name, tags, description: '', url: false as const, images: false as const })

it('A later start adds missing exercises to the catalogue, and no duplicates', async () => {
  await db.exercises.remove('korvana-sentadilla-bulgara')
  await completeCatalogue(server.services)
  expect(await db.exercises.count({ public: true, ownerName: 'Korvana' })).toBe(catalogue.length)
  expect((await db.exercises.get('korvana-sentadilla-bulgara'))?.name).toBe('Sentadilla búlgara')
  expect(catalogue.filter(({ _id }) => _id.length > 64)).toEqual([])
})

it('A later start adds missing drawings to exercises of the catalogue, but not to those of trainers', async () => {
  const own = await stranger.call('addExercisePrivate', exercise('Sentadilla'))
  await db.exercises.update('korvana-sentadilla', (before) => void (before.images = false))
  await completeCatalogue(server.services)
  const images = await Promise.all(['korvana-sentadilla', own].map(async (id) => (await db.exercises.get(id))?.images))
  expect(images).toEqual([['korvana-sentadilla-start', 'korvana-sentadilla-end'], false])
})

it('Exercises are found by name and tags, among those of the team and of the catalogue', async () => {
  await collaborator.call('addExercisePrivate', exercise('Curl 100% propio', ['Bíceps', 'Toalla']))
  await stranger.call('addExercisePrivate', exercise('Curl ajeno', ['bíceps']))
  await owner.call('removeExercise', await owner.call('addExercisePrivate', exercise('Curl borrado', ['bíceps'])))

  const searches: [Parameters<typeof found>, string[]][] = [
    [[24, '', false, [], 'or'], ['Curl 100% propio']],
    [[24, '%', true, [], 'or'], ['Curl 100% propio']],
    [[24, 'DE BICEPS', true, [], 'or'], ['Curl de bíceps']],
    [[24, '', true, ['Bíceps', 'polea'], 'and'], ['Curl en polea']],
    [[24, '', true, ['toalla', 'comba'], 'or'], ['Curl 100% propio', 'Saltos a la comba']],
    [[2, 'curl', true, [], 'and'], ['Curl 100% propio', 'Curl con banda']],
  ]
  for (const [search, names] of searches) expect(await found(...search), String(search)).toEqual(names)
})

async function found(limit: number, typed: string, shared: boolean, tags: string[], combination: 'and' | 'or') {
  const close = await owner.subscribe('allExercises', limit, typed, shared, tags, combination)
  const names = owner.cache.collection('exercises').find().map(({ name }) => name)
  close()
  return names
}

it('A tag is offered to the team as long as one of its exercises has it', async () => {
  const offered = async () => (await db.professionals.get(collaborator.id))?.exerciseTags
  const first = await owner.call('addExercisePrivate', exercise('Uno', [' Agua ', 'Silla', 'pierna']))
  const second = await owner.call('addExercisePrivate', exercise('Dos', ['agua']))
  await owner.call('updateExercise', exercise('Uno', ['pared']), first)
  expect(await offered()).toEqual(expect.arrayContaining(['agua', 'pared', 'pierna']))
  expect(await offered()).not.toContain('silla')
  expect((await db.professionals.get(stranger.id))?.exerciseTags).toBeUndefined()
  await owner.call('removeExercise', second)
  expect(await offered()).not.toContain('agua')
  await expect(owner.call('updateExercise', exercise('Dos'), second)).rejects.toMatchObject(refused('No encontramos'))
})

it('An exercise needs a name and a valid link, and those of the catalogue cannot be removed', async () => {
  const add = (fields: object) => owner.call('addExercisePrivate', { ...exercise('Salto'), ...fields })
  await expect(add({ url: 'javascript:alert(1)' })).rejects.toMatchObject(refused('http://'))
  await expect(add({ name: ' ' })).rejects.toMatchObject(refused('necesita un nombre'))
  await expect(owner.call('removeExercise', 'korvana-plancha')).rejects.toMatchObject(refused('que has creado tú'))
})

it('A workout that is saved as new belongs to the trainer, and lists do not contain its exercises', async () => {
  const exercises = [{ type: 'rest' as const, exerciseId: 'rest1', rest: '30', status: 'pending' as const }]
  const shared = { name: 'Común', description: '', exercises, public: true, team: stranger.id, removed: false }
  const sourceId = await insert('workouts', shared)
  const copy = { ...shared, _id: sourceId }
  const workoutId = await collaborator.call('addWorkoutPrivate', copy)
  expect(await db.workouts.get(workoutId)).toMatchObject({ public: false, team: owner.id, owner: collaborator.id })

  const workouts = owner.cache.collection('workouts')
  await owner.subscribe('allWorkouts')
  await owner.subscribe('workoutById', workoutId)
  expect([workouts.get(sourceId)?.name, workouts.get(sourceId)?.exercises]).toEqual(['Común', undefined])
  expect(workouts.get(workoutId)?.exercises).toEqual(exercises)
})
