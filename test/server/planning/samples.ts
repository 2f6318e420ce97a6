import type { CalEvent } from '@/collections/calEvents'
import { simple } from '@/server/demo/training/items'
import { exercisePhoto, picture } from '../files/samples'
import { program } from '../programs/samples'
import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'
import { longAgo } from '../team'
import { writtenWorkout } from '../training/samples'

const event = (fields: Partial<CalEvent>) =>
  fixture(({ insert, client, secret }) =>
    insert('calEvents', { clientId: client.id, title: secret, date: longAgo, completed: false, ...fields }))

const withWorkout: Partial<CalEvent> = { type: 'workout', workout: { name: 'Pierna', description: '', exercises: [] } }
const workout = event(withWorkout)
const laterWorkout = event(withWorkout)
const withExercise = fixture(async (own) => {
  const exerciseId = await own.insert('exercises', { ...own.authored })
  const planned = { name: 'Pierna', description: '', exercises: [{ ...simple('Plancha', 3, '', 0), exerciseId }] }
  return own.insert('calEvents', { ...task(own), type: 'workout', workout: planned, title: own.secret })
})
const illustrated = fixture(async (own) => {
  const images = [await resultPhoto(own), await exercisePhoto(own.team)]
  const planned = { name: 'Pierna', description: '', exercises: [], images }
  return own.insert('calEvents', { ...task(own), type: 'workout', workout: planned })
})
const cardio = event({ type: 'cardio' })
const activity = event({ type: 'registerActivity' })

const bodyPhoto = fixture(async (own) => {
  const front = await picture(own, 'bodyPhoto', { clientId: own.client.id })
  await own.insert('calEvents', { ...task(own), type: 'bodyPhoto', photo: { front, date: longAgo } })
  return front
})
const resultPhoto = fixture((own) => picture(own, 'resultWorkoutPhoto', { clientId: own.client.id }))

const task = ({ client }: Own) => ({ clientId: client.id, title: 'Tarea', date: longAgo })
const time = { hours: '', minutes: '', seconds: '' }
const payload = { details: '', distance: '', timeHour: '', timeMinute: '', timeSecond: '', calories: '', effort: '' }

export const methods: MethodSamples = {
  addEventToClient: [
    { by: 'trainer', args: async (own) => [{ ...task(own), type: 'workout', workout: await writtenWorkout(own) }] },
    { by: 'client', args: (own) => [{ ...task(own), type: 'registerActivity', payload }] },
  ],
  updateEventToClient: {
    by: 'trainer',
    args: async (own) => [{ workout: await writtenWorkout(own) }, await workout(own), [await laterWorkout(own)]],
  },
  removeEventToClient: [
    { by: 'trainer', args: async (own) => [await workout(own)] },
    { by: 'client', args: async (own) => [await activity(own)], never: async (own) => [await workout(own)] },
  ],
  removeEventsToClient: { by: 'trainer', args: async (own) => [[await workout(own)], { keepCompleted: false }] },
  assignProgram: {
    by: 'trainer',
    args: async ({ team, client }) => [await program(team), client.id, '2030-01-07', 'UTC'],
  },
  setResults: {
    by: 'client',
    args: async (own) => [await cardio(own), { target: { calories: '', time }, comments: '', rpe: '' }],
  },
  markTasksSeen: { by: 'client', args: () => [] },
  setWorkoutResults: {
    by: 'client',
    args: async (own) => {
      const { exercises } = await writtenWorkout(own)
      return [await workout(own), exercises, { comments: '', time, rpe: '' }, [await resultPhoto(own)]]
    },
  },
}

export const publications: PublicationSamples = {
  allCalEventsPerClient: { by: 'member', given: workout, args: ({ client }) => [client.id] },
  calEvents: [
    { by: 'client', given: workout, args: ({ client }) => [client.accountId, 1, longAgo] },
    { by: 'client', given: workout, args: ({ client }) => [client.accountId] },
  ],
  exercisesClient: {
    by: 'client', given: withExercise, args: ({ client }) => [client.accountId, longAgo],
    outlives: 'A planned workout keeps the exercises that it was made of',
  },
  workoutsClient: { by: 'client', args: async (own) => [[await withExercise(own)]] },
  getCalWorkout: { by: 'member', args: async (own) => [await illustrated(own)] },
  clientBodyPhotos: { by: 'member', given: bodyPhoto, args: ({ client }) => [client.id] },
  clientWorkoutPhotos: { by: 'member', given: resultPhoto, args: ({ client }) => [client.id] },
}
