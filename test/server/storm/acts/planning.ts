import type { CalEvent, WorkoutEvent } from '@/collections/calEvents'
import type { SimpleItem } from '@/collections/workouts'
import { longAgo } from '../../team'
import { clientsOf, deed, type Person, place, type Read, type StormArea } from '../act'

const tasks = place<CalEvent>(
  (read) => read('calEvents').filter(({ removed }) => !removed),
  ({ clientId }, _, reaches) => reaches(clientId),
)

const exercise = (itemId: string): SimpleItem => ({
  type: 'simple', itemId, exerciseId: 'sentadilla', name_provisional: 'Sentadilla', url_provisional: false,
  images_provisional: false, sets: 3, target: '', rest: '60', status: 'pending',
})

/** Returns the id of the workout that a client does on both of her devices, with another exercise on each. */
const doneBy = ({ id }: Person) => `fuerza-${id}`
const isDone = (event: CalEvent): event is WorkoutEvent => event._id === `fuerza-${event.clientId}`
const doneIn = (read: Read, client: Person) =>
  read('calEvents').filter(isDone).find(({ _id, workout }) => _id === doneBy(client) && workout?.exercises)

const setsOf = ({ clientId, workout }: WorkoutEvent) =>
  (workout.exercises ?? []).flatMap((item) =>
    (item.type === 'simple' ? item.result?.sets ?? [] : []).map((set) => ({ ...set, clientId })))
const sets = place<{ clientId: string }>(
  (read) => read('calEvents').filter(isDone).flatMap(setsOf),
  ({ clientId }, _, reaches) => reaches(clientId),
)

const days = ['04', '11', '18', '25'].map((day) => `2027-01-${day}T23:00:00.000Z`)
const program = { _id: 'programa', tasks: 6 }

const run = { type: 'cardio' as const, activity: 'Running' as const, cardioText: '' }
const time = { hours: '', minutes: '', seconds: '' }
const ofOthers = ['registerActivity', 'liveSession']
const isPending = (event: CalEvent) => !event.completed && !isDone(event) && !ofOthers.includes(event.type)
const completedMeanwhile = /ya ha completado/

export const area: StormArea = {
  acts: {
    'plans a workout for four weeks': {
      by: ['owner', 'collaborator'],
      does({ mark, client }) {
        const workout = { name: mark, description: '', exercises: [exercise('a')] }
        const event = { type: 'workout' as const, clientId: client.id, title: mark, date: days[0]!, workout }
        return deed('addEventToClient', [event, days.slice(1)], { in: tasks, times: days.length })
      },
    },
    'plans a run': {
      by: ['owner', 'collaborator'],
      does({ mark, client }) {
        const event = { ...run, clientId: client.id, title: mark, date: days[1]! }
        return deed('addEventToClient', [event, []], { in: tasks })
      },
    },
    'assigns a program': {
      by: ['owner', 'collaborator'],
      does: ({ client }) => deed('assignProgram', [program._id, client.id, '2027-02-01', 'Europe/Madrid'], {
        in: tasks, times: program.tasks,
      }),
    },
    'removes a task': {
      by: ['owner', 'collaborator'],
      does({ read, oneOf }) {
        const removes = oneOf(read('calEvents').filter(isPending))
        return removes && deed('removeEventToClient', [removes._id], { removes })
      },
      refusals: completedMeanwhile,
    },
    'moves a task to another day': {
      by: ['owner', 'collaborator'],
      does({ read, oneOf }) {
        const moved = oneOf(read('calEvents').filter(isPending))
        return moved && deed('updateEventToClient', [{ date: oneOf(days) }, moved._id, [], null])
      },
      refusals: /ya ha completado|ya no existe/,
    },
    'adds an exercise to what a client is doing': {
      by: ['owner', 'collaborator'],
      does({ read, client, mark }) {
        const event = doneIn(read, client)
        if (!event || event.completed) return undefined
        const workout = { ...event.workout, exercises: [...event.workout.exercises, exercise(mark)] }
        return deed('updateEventToClient', [{ workout }, event._id, [], null])
      },
      refusals: completedMeanwhile,
    },
    'logs a set': {
      by: ['client'],
      does({ read, me, mark, luck }) {
        const event = doneIn(read, me)
        if (!event) return undefined
        const { exercises, resultGeneral } = event.workout
        const words = { comments: '', rpe: '', time, ...resultGeneral }
        const [own, at] = [mark[me.name.length]!, Math.floor(3 * luck())]
        const logged = exercises.map((item) => {
          if (item.type !== 'simple' || item.itemId !== own) return item
          const done = Array.from({ length: 3 }, (_, set) => item.result?.sets[set] ?? { reps: '', weight: '' })
          return { ...item, result: { sets: done.with(at, { reps: mark, weight: '' }) } }
        })
        const known = { exercises, resultGeneral: words }
        return deed('setWorkoutResults', [event._id, logged, words, [], known], { in: sets, over: `set ${at}` })
      },
    },
    'has run': {
      by: ['client'],
      does({ read, oneOf }) {
        const task = oneOf(read('calEvents').filter(({ type }) => type === 'cardio'))
        const result = { target: { distance: '5', calories: '', time }, comments: '', rpe: '5' }
        return task && deed('setResults', [task._id, result, null], { keeps: task._id })
      },
    },
    'has done something unasked': {
      by: ['client'],
      does({ mark, me }) {
        const done = {
          details: '', distance: '', timeHour: '', timeMinute: '30', timeSecond: '', calories: '', effort: undefined,
        }
        const event = { type: 'registerActivity' as const, clientId: me.id, title: mark, date: days[2]!, payload: done }
        return deed('addEventToClient', [event, undefined], { in: tasks })
      },
    },
    'takes back what she has done unasked': {
      by: ['client'],
      does({ read, oneOf }) {
        const removes = oneOf(read('calEvents').filter(({ type }) => type === 'registerActivity'))
        return removes && deed('removeEventToClient', [removes._id], { removes })
      },
    },
  },

  screens: (me, people) =>
    (me.part === 'client'
      ? [['calEvents', [me.accountId, 1, days[2]]], ['calEvents', [me.accountId, -1, days[2]]],
          ['getCalWorkout', [doneBy(me)]]]
      : clientsOf(me, people).flatMap((client) => [
          ['allCalEventsPerClient', [client.id]], ['getCalWorkout', [doneBy(client)]],
        ])),

  async begin(db, people) {
    const exercises = [exercise('0'), exercise('1')]
    for (const client of clientsOf(people[0]!, people)) {
      await db.calEvents.insert({
        _id: doneBy(client), type: 'workout', clientId: client.id, title: 'Fuerza', date: days[0]!, createdAt: longAgo,
        completed: false, removed: false, workout: { name: 'Fuerza', description: '', exercises },
      })
    }
    const task = { id: 'a', title: 'Medidas', type: 'bodyStats' as const }
    const weekDays = [1, 3, 5].map((dayNumber) =>
      ({ dayNumber, dayTasks: [task, { ...run, id: 'b', title: 'Correr' }] }))
    const owner = people[0]!.id
    await db.programs.insert({
      _id: program._id, name: 'Fuerza', description: '', weeksCounter: 1,
      program: { weeks: [{ weekNumber: 1, weekDays }] },
      owner, ownerName: 'Laura', team: owner, public: false, removed: false, createdAt: longAgo, updatedAt: longAgo,
    })
  },
}
