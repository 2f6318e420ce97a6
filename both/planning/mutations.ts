import type { CalEvent, FreeActivityEvent, ResultCardio, ResultGeneral } from '@/collections/calEvents'
import type { Instant } from '@/collections/types'
import type { WorkoutCopy, WorkoutItem } from '@/collections/workouts'
import type { Trainee } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { changedBy } from '../platform/versions'
import { type KnownWorkout, logCardio, logWorkout } from './results'

/** Writes a trainer's changes into a task. The event of a session keeps the title of the session. */
export function rewrite(event: CalEvent, { title, workout }: { title?: string; workout?: WorkoutCopy }): void {
  if (event.type === 'liveSession') return
  Object.assign(event, workout && { workout }, { title: title ?? workout?.name ?? event.title })
}

/** The fields of a new event in its form: an activity that a client did without a task, or a trainer's task. */
type NewEvent =
  | Pick<FreeActivityEvent, 'type' | 'clientId' | 'title' | 'date' | 'payload'>
  | { type: Exclude<CalEvent['type'], 'registerActivity'> }

/** Run only on the page, and change the calendar there. The server has its own methods, which check and do more. */
export const mutations = {
  /** Shows a client's own activity at once. A trainer's tasks show once they are stored: most are for many days. */
  async addEventToClient(
    { db, caller, newId, at }: MutationContext<Trainee>, given: NewEvent, _furtherDays?: Instant[],
  ): Promise<void> {
    if (given.type !== 'registerActivity') return
    const common = { removed: false, createdAt: at, professionalId: caller.teamId }
    await db.calEvents.insert({ ...given, ...common, _id: newId(), text: '', completed: true })
  },

  /** Shows only changed workouts at once: their editor may be opened again before the server has answered. */
  async updateEventToClient(
    context: MutationContext, change: { workout?: WorkoutCopy }, eventId: string, laterIds: string[] = [],
  ): Promise<void> {
    if (!change.workout) return
    await context.db.calEvents.updateEach([eventId, ...laterIds], (event) => {
      if (event.completed) return
      rewrite(event, change)
      Object.assign(event, changedBy(context))
    })
  },

  async removeEventToClient({ db }: MutationContext<Trainee>, eventId: string): Promise<void> {
    await db.calEvents.remove(eventId)
  },

  async setWorkoutResults(
    { db, at }: MutationContext<Trainee>,
    eventId: string, items: WorkoutItem[], general: ResultGeneral, photos: string[], known?: KnownWorkout,
  ): Promise<void> {
    await db.calEvents.update(eventId, (event) => {
      if (event.type === 'workout') logWorkout(event, at, items, general, photos, known)
      event.completed = true
    })
  },

  async setResults(
    { db }: MutationContext<Trainee>, eventId: string, result: ResultCardio, known?: ResultCardio,
  ): Promise<void> {
    await db.calEvents.update(eventId, (event) => {
      if (event.type === 'cardio' || event.type === 'liveSession') logCardio(event, result, known)
      event.completed = true
    })
  },
}
