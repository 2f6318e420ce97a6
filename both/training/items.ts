import type { ItemResult, SetResult, SimpleItem, SupersetItem, WorkoutItem } from '@/collections/workouts'
import { exercisesOf } from './planned'

/** True for exercises and supersets, and not for rests and titles. */
export const isWork = (item: WorkoutItem): item is SimpleItem | SupersetItem =>
  item.type === 'simple' || item.type === 'superset'

/** Returns the sets for which repetitions or a weight were logged. */
export const recordedSets = (result?: Partial<ItemResult>): SetResult[] =>
  result?.sets?.filter(({ reps, weight }) => reps || weight) ?? []

/** True if the item was marked as completed, or all its sets were logged: nobody has to press "Completado" as well. */
export const isDone = (item: SimpleItem | SupersetItem): boolean =>
  item.status === 'completed' || (item.status !== 'missed' && exercisesOf(item).every(({ sets, result }) =>
    recordedSets(result).length >= (Number(sets) || 1)))

/** True if nothing is left to do, because the item is done or was left out. */
export const isSettled = (item: WorkoutItem): boolean => isWork(item) && (item.status === 'missed' || isDone(item))

/** True if anything was logged or marked for the item. */
export const isTouched = (item: WorkoutItem): boolean =>
  isSettled(item) || exercisesOf(item).some(({ result }) => recordedSets(result).length)

/** Returns the percentage of exercises and supersets that are done, or nothing if none was logged or marked. */
export function workoutCompliance(items: WorkoutItem[]): number | undefined {
  const work = items.filter(isWork)
  if (!work.length) return 100
  return work.some(isTouched) ? Math.round((100 * work.filter(isDone).length) / work.length) : undefined
}

/** Returns the `Images` ids of the pictures in the items. */
export const picturesOf = (items: WorkoutItem[]): string[] => [
  ...new Set(items.flatMap((item) => {
    if (item.type === 'superset') return item.supersetExercises.flatMap((each) => each.supersetImages_provisional || [])
    return (item.type === 'simple' && item.images_provisional) || []
  })),
]
