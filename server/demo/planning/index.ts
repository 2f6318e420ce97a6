import type { New } from '@/both/store'
import type { CalEvent, EventWorkout } from '@/collections/calEvents'
import type { Client } from '@/collections/clients'
import type { Workout } from '@/collections/workouts'
import { daysFromNow, midnight } from '../days'
import { demoClients } from '../people'
import { records } from '../records'
import training from '../training'

/** The week of those who train. */
export default records(async (studio) => {
  const { db, laura, clients } = studio
  const workouts = await training(studio)
  const planned = demoClients.flatMap(({ weights, active }, index) =>
    weights ? weekOf(clients[index]!, workouts, laura.userId, active === 0) : [])
  await Promise.all(planned.map((event) => db.calEvents.insert(event)))
})

/** What the client does from the day before yesterday on; some have trained today already. */
function weekOf(
  { _id: clientId }: Client,
  workouts: Workout[],
  professionalId: string,
  hasTrained: boolean,
): New<CalEvent>[] {
  const isDone = (day: number) => day < 0 || (day === 0 && hasTrained)
  const common = (day: number) => ({
    clientId, professionalId, date: midnight(day), completed: isDone(day), removed: false, createdAt: daysFromNow(-7),
  })
  const planned = workouts.map((workout, index): New<CalEvent> => {
    const day = index * 2 - 2
    return { ...common(day), type: 'workout', title: workout.name, workout: isDone(day) ? done(workout) : workout }
  })
  return [
    ...planned,
    { ...common(1), type: 'cardio', title: 'Correr', activity: 'Running', cardioText: '5 km a ritmo suave' },
    { ...common(4), type: 'bodyStats', title: 'Métricas personales' },
  ]
}

const done = (workout: Workout): EventWorkout => ({
  ...workout,
  exercises: workout.exercises.map((item) => (item.type === 'block' ? item : { ...item, status: 'completed' })),
  resultGeneral: {
    comments: 'Muy buena sesión',
    rpe: '7',
    time: { hours: '0', minutes: '48', seconds: '0' },
    compliance: 100,
  },
})
