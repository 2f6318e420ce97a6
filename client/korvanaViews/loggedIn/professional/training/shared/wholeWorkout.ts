import { effectScope, type Ref, watch } from 'vue'
import { isWhole, type WorkoutRow } from '@/both/training/rows'
import { Workouts } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { busy } from '@/client/platform/dialogs/busy'
import { toast } from '@/client/platform/dialogs/toasts'
import type { Workout } from '@/collections/workouts'

/** Lists leave out the items of their workouts. This gives one with them, once they have come. */
export function storedWorkout(id: string): Workout | undefined {
  const workout = Workouts.get(id)
  return workout && isWhole(workout) ? workout : undefined
}

/** Fetches a workout with its items, or tells the trainer that it is gone. */
export async function wholeWorkout(id: string): Promise<Workout | undefined> {
  const workout = await readOnce(() => subscribe('workoutById', [id]), () => storedWorkout(id))
  if (workout) return workout
  toast('Este workout ya no está en tu librería.', { kind: 'error', position: 'bottom-left' })
  return undefined
}

/** The library's workouts of exactly this name. */
export const workoutsNamed = (name: string): Promise<WorkoutRow[]> =>
  readOnce(() => subscribe('allWorkouts'), () => Workouts.find((workout) => workout.name === name && !workout.removed))

/** Reads the cache as soon as a subscription has filled it. The page is blocked meanwhile. */
async function readOnce<Found>(open: () => { ready: Readonly<Ref<boolean>> }, read: () => Found): Promise<Found> {
  const scope = effectScope(true)
  try {
    await busy(new Promise<void>((done) => scope.run(() => {
      watch(open().ready, (isReady) => isReady && done(), { immediate: true })
    })))
    return read()
  } finally {
    scope.stop()
  }
}
