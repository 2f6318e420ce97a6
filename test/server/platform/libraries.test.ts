import { describe, expect, it } from 'vitest'
import type { Workout } from '@/collections/workouts'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import { writtenPlan } from '../nutrition/writtenPlan'
import { longAgo, refused, testTeam } from '../team'

const { db, owner, collaborator, stranger, absentClient, insert, read } = await testTeam()

type Who = 'owner' | 'collaborator' | 'stranger'

const people = { owner, collaborator, stranger }

const exercises: Workout['exercises'] = [
  {
    type: 'simple', exerciseId: 'squat', name_provisional: 'Sentadilla', url_provisional: false,
    images_provisional: ['a'],
    sets: '4', target: '12', rest: '30', status: 'pending',
  },
  {
    type: 'superset', exerciseId: 'superset1', rounds: 3, status: 'pending',
    supersetExercises: [{
      supersetExerciseId: 'squat', supersetName_provisional: 'Sentadilla',
      supersetUrl_provisional: 'https://youtu.be/x',
      supersetImages_provisional: false, supersetTarget: '', supersetRest: '0',
    }],
  },
  { type: 'rest', exerciseId: 'rest1', rest: '30', status: 'pending' },
  { type: 'block', blockId: 'block1', titleBlock: 'Fin', status: 'pending' },
]
const workout = { name: 'Nuevo', description: 'Pierna', exercises }
const cover = [{ url: 'https://youtu.be/x', images: false }]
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
const foreign = { owner: 'me', team: 'me', ownerName: 'me', public: true, professionalId: 'me', hacked: 1 }

describe('Documents of a team', () => {
  const everybody: Who[] = ['owner', 'collaborator', 'stranger']
  const team: Who[] = ['owner', 'collaborator']
  const author: Who[] = ['owner']

  /** Each change, the people who may make it, and the fields of the document afterwards. */
  const changes: [name: string, ServerCollection, args: (id: string) => unknown[], Who[], after: object][] = [
    ['updateWorkout', 'workouts', (id) => [{ ...workout, ...foreign }, id], author, { ...workout, cover }],
    ['removeWorkout', 'workouts', (id) => [id], author, { removed: true }],
    ['updateProgram', 'programs', (id) => [{ ...program, ...foreign }, id], author, program],
    ['removeProgram', 'programs', (id) => [id], author, { removed: true }],
    ['updateVideoSession', 'videoSessions', (id) => [{ ...video, ...foreign }, id], author, video],
    ['removeVideoSession', 'videoSessions', (id) => [id], author, { removed: true }],
    [
      'updateAddonProduct',
      'addons',
      (id) => [id, { ...product, ...foreign }],
      author,
      { name: 'Nuevo', visibleAllClients: false },
    ],
    ['daleteAddonProduct', 'addons', (id) => [id], author, { removed: true }],
    ['editCalEventProf', 'calEventsProf', (id) => [id, { ...event, ...foreign }], team, event],
    ['deleteCalEventProf', 'calEventsProf', (id) => [id], team, { removed: true }],
  ]

  it.each(changes)('are changed with %s only by the right people', async (name, collection, args, allowed, after) => {
    const whose = { owner: owner.id, team: owner.id, ownerName: 'Laura Gil', public: false, professionalId: owner.id }
    for (const who of everybody) {
      const id = await insert(collection, {
        name: 'Viejo', visibilityPublic: true, removed: false, updatedAt: longAgo, ...whose,
      })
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

  it.each(changes.filter(([, , , , after]) => !('removed' in after)))(
    'that were removed meanwhile cannot be changed by %s',
    async (name, collection, args) => {
      const id = await insert(collection, { removed: true, owner: owner.id, team: owner.id, professionalId: owner.id })
      await expect(owner.connection.call(name, args(id))).rejects
        .toHaveProperty('reason', expect.stringMatching(/ya no existe|No encontramos este elemento/))
    },
  )

  it.each(changes.filter(([, , , , after]) => 'removed' in after))(
    'that were removed already are no error for %s',
    async (name, collection, args) => {
      const id = await insert(collection, { removed: true, owner: owner.id, team: owner.id, professionalId: owner.id })
      await owner.connection.call(name, args(id))
      await expect(stranger.connection.call(name, args(id))).rejects.toHaveProperty('reason')
    },
  )

  const copies = [
    ['duplicateWorkout', 'workouts'],
    ['duplicateProgramWorkout', 'programs'],
    ['duplicateNutritionPlan', 'nutritionPlans'],
  ] as const

  it.each(copies)('are copied by %s for the caller alone', async (name, collection) => {
    const item = { name: 'Base', description: 'Igual', removed: false, createdAt: longAgo }
    const ofTeam = await insert(collection, { ...item, owner: owner.id, team: owner.id, public: false })
    const ofCatalogue = await insert(collection, { ...item, ownerName: 'Korvana', public: true })
    await expect(stranger.call(name, ofTeam)).rejects.toHaveProperty('reason')
    for (const [{ id, call }, source, teamId, ownerName] of [
      [collaborator, ofTeam, owner.id, 'Diego Gil'],
      [stranger, ofCatalogue, stranger.id, 'Ajena Gil'],
    ] as const) {
      const copy = await read(collection, await call(name, source))
      const whose = { owner: id, ownerName, team: teamId, public: false }
      expect(copy).toMatchObject({ name: 'Base - copia', description: 'Igual', ...whose })
      expect(copy).not.toHaveProperty('createdAt', longAgo)
    }
  })

  it('belong to the caller who creates them, whatever the page says', async () => {
    const made = { owner: collaborator.id, team: owner.id, removed: false }
    await collaborator.connection.call('addProgramPrivate', [{ ...program, ...foreign }])
    await collaborator.connection.call('addVideoSessionPrivate', [{ ...video, ...foreign }])
    expect(await db.programs.findOne({ owner: collaborator.id, name: 'Nuevo' }))
      .toMatchObject({ ...program, ...made, public: false })
    expect(await db.videoSessions.findOne({ owner: collaborator.id }))
      .toMatchObject({ ...video, ...made, ownerName: 'Diego Gil' })
    const eventId = await collaborator.call('createCalEventProf', event)
    expect(await read('calEventsProf', eventId)).toMatchObject({ ...event, ...made })
    const answer = await collaborator.call('addAddonProduct', { ...product, visibleAllClients: 'true' })
    expect(answer).toMatchObject({ professionalId: collaborator.id, visibleAllClients: true, removed: false })
    expect(await read('addons', answer._id)).toEqual(answer)
  })
})

describe('A record that is saved as a whole does not overwrite newer changes without a question', () => {
  const mine = { owner: owner.id, team: owner.id, public: false, removed: false, updatedAt: longAgo }
  const empty = { ...workout, exercises: [] }
  const planned = async () =>
    insert('calEvents', { clientId: await absentClient('Eva'), type: 'workout', removed: false, completed: false })

  type Make = () => Promise<string>
  const editors: [method: string, Make, args: (id: string) => unknown[], opened: string][] = [
    ['updateWorkout', () => insert('workouts', mine), (id) => [empty, id], longAgo],
    ['updateProgram', () => insert('programs', mine), (id) => [{ name: 'Nuevo' }, id], longAgo],
    ['updateNutritionPlan', () => insert('nutritionPlans', mine), (id) => [writtenPlan(), id], longAgo],
    ['updateEventToClient', planned, (id) => [{ workout: empty }, id, []], ''],
    [
      'addNutritionPlanToClient',
      () => absentClient('Eva', [], { nutrition: { plan: [writtenPlan()] } }),
      (id) => [writtenPlan(), id],
      '',
    ],
    [
      'updateGoal',
      () => absentClient('Eva', [], { evolution: { goalText: 'Antes', metrics: [] } }),
      (id) => [id, 'Después'],
      'Antes',
    ],
  ]

  it.each(editors)('%s', async (name, make, args, opened) => {
    const id = await make()
    const save = (...version: string[]) => owner.connection.call(name, [...args(id), ...version])
    await save(opened)
    await expect(save(opened)).rejects.toMatchObject(refused('otros cambios'))
    await save()
  })
})

describe('A form that sends its initial values does not undo what another screen has saved meanwhile', () => {
  const shown = { name: 'Base', description: 'Antes' }
  const recipe = { ...shown, tags: [], url: false, images: false }
  const sold = { ...shown, price: '25', visibleAllClients: 'false' }
  const figures = (name: string, energy: string) => [name, energy, '1', '2', '3', '4', 'specific', []]

  type Form = Record<string, unknown>
  const ofRecord = (id: string, written: Form, known?: Form) => [written, id, known]
  const forms: [method: string, ServerCollection, Form, args: typeof ofRecord][] = [
    ['updateRecipe', 'recipes', recipe, ofRecord],
    ['updateExercise', 'exercises', recipe, (id, written, known) => [written, id, undefined, known]],
    ['updateVideoSession', 'videoSessions', { ...video, ...shown }, ofRecord],
    ['updateDoc', 'filesForClients', { ...shown, visibleAllClients: true }, ofRecord],
    ['updateAddonProduct', 'addons', sold, (id, written, known) => [id, written, known]],
  ]

  it.each(forms)('%s', async (name, collection, form, args) => {
    const whose = { owner: owner.id, team: owner.id, professionalId: owner.id, public: false, removed: false }
    const id = await insert(collection, { ...form, ...whose })
    const save = (changes: Form, known?: Form) => owner.connection.call(name, args(id, { ...form, ...changes }, known))

    await save({ description: 'Del escritorio' }, form)
    await save({ name: 'Del móvil' }, form)
    expect(await read(collection, id)).toMatchObject({ name: 'Del móvil', description: 'Del escritorio' })

    const late = { description: 'Del móvil' }
    await expect(save(late, form)).rejects.toMatchObject(refused('otros cambios'))
    await save(late)
    expect(await read(collection, id)).toMatchObject(late)
  })

  it('updateFood', async () => {
    const id = String(await owner.connection.call('addFood', figures('Avena', '300')))
    await owner.connection.call('updateFood', [id, ...figures('Avena', '370'), figures('Avena', '300')])
    await owner.connection.call('updateFood', [id, ...figures('Copos', '300'), figures('Avena', '300')])
    expect(await read('food', id)).toMatchObject({ name: 'Copos', energy: '370' })
  })
})
