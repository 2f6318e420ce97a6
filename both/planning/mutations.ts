import type { FreeActivityEvent, ResultCardio, ResultGeneral } from '@/collections/calEvents'
import { now } from '@/collections/types'
import type { WorkoutItem } from '@/collections/workouts'
import type { Trainee } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { type KnownWorkout, logCardio, logWorkout } from './results'

/** Only for the page: what a result changes in the client's own agenda. The server's methods check and do more. */
export const mutations = {
  /** A trainer's tasks show once they are stored: most are of many days. */
  async addEventToClient({ db, caller, newId }: MutationContext<Trainee>, given: FreeActivityEvent): Promise<void> {
    if (given.type !== 'registerActivity') return
    const common = { removed: false, createdAt: now(), professionalId: caller.teamId }
    await db.calEvents.insert({ ...given, ...common, _id: newId(), text: '', completed: true })
  },

  async removeEventToClient({ db }: MutationContext<Trainee>, eventId: string): Promise<void> {
    await db.calEvents.remove(eventId)
  },

  async setWorkoutResults(
    { db }: MutationContext<Trainee>,
    eventId: string, items: WorkoutItem[], general: ResultGeneral, photos: string[], known?: KnownWorkout,
  ): Promise<void> {
    await db.calEvents.update(eventId, (event) => {
      if (event.type === 'workout') logWorkout(event, items, general, photos, known)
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
