import type { New } from '@/both/platform/store'
import type { CalEvent, EventWorkout } from '@/collections/calEvents'
import type { Client } from '@/collections/clients'
import type { Workout } from '@/collections/workouts'
import { recalculateComplianceClient } from '@/server/planning/shared/compliance'
import agenda from '../agenda'
import { daysFromNow, midnight } from '../days'
import { checksOf } from '../evolution/checks'
import { type DemoClient, demoClients } from '../people'
import { records, type Studio } from '../records'
import training from '../training'
import { loggedCardio, loggedWorkout } from './results'

/** The calendars of clients who train: the last eight weeks, and the next four of those who are measured. */
export default records(async (studio) => {
  const { db, clients } = studio
  const { legs, torso, core, circuit } = await training(studio)
  await agenda(studio)
  for (const [index, person] of demoClients.entries()) {
    const client = clients[index]
    if (!client || !person.diligence) continue
    const workouts = [legs, torso, person.tags.includes('Online') ? core : circuit]
    const events = calendarOf(studio, client, person, workouts)
    for (const event of events) await db.calEvents.insert(event)
    await recalculateComplianceClient(studio, client._id)
  }
})

const days = Array.from({ length: 12 * 7 }, (_, index) => index - 8 * 7)

/** Days of the week with a workout. The week begins today, so that there is always one to do. */
const workoutDays = [0, 3, 5]
const cardioDay = 6

const run = { title: 'Correr', activity: 'Running', cardioText: '8 km a ritmo suave' } as const
const walk = { title: 'Caminar', activity: 'Walking', cardioText: '45 minutos a paso ligero' } as const

function calendarOf({ laura }: Studio, client: Client, person: DemoClient, workouts: Workout[]): New<CalEvent>[] {
  const { active = 0, diligence = 0 } = person
  const on = (day: number, completed: boolean) => ({
    clientId: client._id, professionalId: laura.userId, date: midnight(day), completed, removed: false,
    createdAt: daysFromNow(Math.min(day, 0) - 7),
  })
  // Missed days are scattered, and the same at every start.
  const isDone = (day: number) => day === -active || (day < -active && (-day * 37) % 100 < diligence)
  const runs = person.tags.includes('Running')

  const isFollowed = !!person.weights
  const training = days.filter((day) => isFollowed || day < 0).flatMap((day): New<CalEvent>[] => {
    const weekday = ((day % 7) + 7) % 7
    const workout = workouts[workoutDays.indexOf(weekday)]
    const done = isDone(day)
    if (workout) {
      const copy: EventWorkout = done ? loggedWorkout(workout, -day) : workout
      const commented = !!copy.resultGeneral?.comments
      return [{ ...on(day, done), type: 'workout', title: workout.name, workout: copy, commented }]
    }
    if (weekday !== cardioDay) return []
    const resultCardio = done ? loggedCardio(runs ? 8 : 4, 45, -day) : undefined
    return [{ ...on(day, done), type: 'cardio', ...(runs ? run : walk), resultCardio }]
  })

  if (!isFollowed) return training

  const stats = { type: 'bodyStats', title: 'Métricas personales' } as const
  const photos = { type: 'bodyPhoto', title: 'Fotos de progreso' } as const
  const checks = checksOf(person).map(({ day, check }) => ({ ...on(day, true), ...stats, result: check }))
  return [
    ...training,
    ...checks,
    ...[1, 15].map((day) => ({ ...on(day, false), ...stats })),
    { ...on(15, false), ...photos },
    {
      ...on(-5, true), professionalId: laura._id, createdAt: daysFromNow(-5),
      type: 'registerActivity', title: 'Ruta en bici', text: '',
      payload: {
        details: 'Salida tranquila con amigos por la vía verde.', distance: '24', calories: '520', effort: '5',
        timeHour: '1', timeMinute: '30', timeSecond: '',
      },
    },
  ]
}
