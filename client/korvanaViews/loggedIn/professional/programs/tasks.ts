import { type CardioDraft, cardioTaskOf } from '@/client/korvanaViews/common/tasks/cardio'
import { type Checks, tickedOf } from '@/client/korvanaViews/common/tasks/checks'
import { outlineOf, type SessionDraft } from '@/client/korvanaViews/common/tasks/session'
import { randomId } from '@/client/platform/randomId'
import type { ProgramTask } from '@/collections/programs'
import { now } from '@/collections/types'
import type { WorkoutCopy } from '@/collections/workouts'

/** Functions that create a program's tasks from the trainer's input. */

export const workoutTask = (workout: WorkoutCopy, id = randomId()): ProgramTask =>
  ({ id, type: 'workout', workout, title: workout.name })

export const cardioTask = (cardio: CardioDraft): ProgramTask =>
  ({ id: randomId(), type: 'cardio', ...cardioTaskOf(cardio) })

export const checkTasks = (ticked: Checks): ProgramTask[] =>
  tickedOf(ticked).map((check) => ({ id: randomId(), ...check }))

export function sessionTask(draft: SessionDraft, owner: string): ProgramTask {
  const session = { ...outlineOf(draft), owner, date: draft.time, removed: false, createtAt: now(), updatedAt: now() }
  return { id: randomId(), type: 'liveSession', session, title: session.title }
}
