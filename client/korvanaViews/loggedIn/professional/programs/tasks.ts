import { type CardioDraft, cardioTaskOf } from '@/client/korvanaViews/common/tasks/cardio'
import { outlineOf, type SessionDraft } from '@/client/korvanaViews/common/tasks/session'
import { randomId } from '@/client/platform/randomId'
import type { ProgramTask } from '@/collections/programs'
import { now } from '@/collections/types'
import type { WorkoutCopy } from '@/collections/workouts'

/** The tasks of a program, from what the trainer has chosen and typed. */

export const workoutTask = (workout: WorkoutCopy, id = randomId()): ProgramTask =>
  ({ id, type: 'workout', workout, title: workout.name })

export const cardioTask = (cardio: CardioDraft): ProgramTask =>
  ({ id: randomId(), type: 'cardio', ...cardioTaskOf(cardio) })

const checks = [
  { type: 'bodyStats', title: 'Métricas personales' },
  { type: 'bodyPhoto', title: 'Fotos de progreso' },
] as const

export const checkTasks = (ticked: Record<(typeof checks)[number]['type'], boolean>): ProgramTask[] =>
  checks.filter(({ type }) => ticked[type]).map((check) => ({ id: randomId(), ...check }))

export function sessionTask(draft: SessionDraft, owner: string): ProgramTask {
  const session = { ...outlineOf(draft), owner, date: draft.time, removed: false, createtAt: now(), updatedAt: now() }
  return { id: randomId(), type: 'liveSession', session, title: session.title }
}
