import { shallowRef } from 'vue'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { WorkoutCopy } from '@/collections/workouts'

export const selectedWorkout = shallowRef<WorkoutCopy>()

/** Shows a read-only workout. The page must contain `basicViewWorkoutsModal`. */
export function viewWorkout(workout: WorkoutCopy): Promise<void> {
  selectedWorkout.value = workout
  return openDialog('basicworkoutsmodal')
}
