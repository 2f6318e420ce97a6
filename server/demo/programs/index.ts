import { programCover } from '@/both/programs/tasks'
import type { ProgramTask } from '@/collections/programs'
import type { Workout } from '@/collections/workouts'
import { newId } from '@/server/platform/database/store'
import { studioStart } from '../days'
import { records } from '../records'
import training, { writtenBy } from '../training'

const weeksCounter = 4

/** A short program by the collaborator, and one by the owner with every kind of task, which is returned. */
export default records(async (studio) => {
  const { legs, torso, core, circuit, mobility } = await training(studio)
  const review = (): ProgramTask => ({
    id: newId(), type: 'liveSession', title: 'Revisión de técnica',
    session: {
      title: 'Revisión de técnica', details: 'Repasamos los ejercicios básicos y ajustamos los pesos.',
      date: '18:30', duration: 45, sessionType: 'face2face', joinURL: '',
      owner: studio.laura._id, removed: false, createtAt: studioStart, updatedAt: studioStart,
    },
  })
  const days = (week: number): ProgramTask[][] => [
    [...(week === 1 ? checks() : []), doing(legs)],
    [walk(25 + 5 * week)],
    [doing(torso)],
    week === 2 ? [review()] : [],
    [doing(circuit)],
    [doing(mobility)],
    week === weeksCounter ? checks() : [],
  ]
  const atHome = () => [[doing(circuit)], [], [doing(core)], [], [doing(circuit)], [walk(45)], [doing(mobility)]]
  await studio.db.programs.insert({
    name: 'En forma desde casa',
    description: 'Dos semanas de circuitos cortos y core, para vacaciones o temporadas sin gimnasio.',
    ...plannedFor(2, atHome),
    ...writtenBy(studio, studio.diego, 40),
  })
  return studio.db.programs.insert({
    name: 'Iniciación a la fuerza',
    description: 'Tres días de gimnasio, un paseo y algo de movilidad cada semana, para quien empieza de cero.',
    ...plannedFor(weeksCounter, days),
    ...writtenBy(studio, studio.laura, 25),
  })
})

function plannedFor(weeksCounter: number, days: (week: number) => ProgramTask[][]) {
  const weeks = Array.from({ length: weeksCounter }, (_, index) => ({
    weekNumber: index + 1,
    weekDays: days(index + 1).map((dayTasks, day) => ({ dayNumber: 7 * index + day + 1, dayTasks })),
  }))
  return { weeksCounter, program: { weeks }, cover: programCover({ weeks }) }
}

const doing = (workout: Workout): ProgramTask => ({ id: newId(), type: 'workout', title: workout.name, workout })

const walk = (minutes: number): ProgramTask =>
  ({ id: newId(), type: 'cardio', title: 'Caminar', activity: 'Walking', cardioText: `${minutes} min a paso ligero` })

const checks = (): ProgramTask[] => [
  { id: newId(), type: 'bodyStats', title: 'Métricas personales' },
  { id: newId(), type: 'bodyPhoto', title: 'Foto de progreso' },
]
