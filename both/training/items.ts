import type { ItemResult, SetResult, SimpleItem, SupersetItem, WorkoutItem } from '@/collections/workouts'
import { exercisesOf } from './planned'

/** What is there to be done; rests and titles are not. */
export const isWork = (item: WorkoutItem): item is SimpleItem | SupersetItem =>
  item.type === 'simple' || item.type === 'superset'

/** The sets that have repetitions or a weight. */
export const recordedSets = (result?: Partial<ItemResult>): SetResult[] =>
  result?.sets?.filter(({ reps, weight }) => reps || weight) ?? []

/** Who has logged every set need not press "Completado" besides. */
export const isDone = (item: SimpleItem | SupersetItem): boolean =>
  item.status === 'completed' || (item.status !== 'missed' && exercisesOf(item).every(({ sets, result }) =>
    recordedSets(result).length >= (Number(sets) || 1)))

/** Whether nothing is left to do of it: it is done, or was left out. */
export const isSettled = (item: WorkoutItem): boolean => isWork(item) && (item.status === 'missed' || isDone(item))

/** Whether anything is known of how it went. */
export const isTouched = (item: WorkoutItem): boolean =>
  isSettled(item) || exercisesOf(item).some(({ result }) => recordedSets(result).length)

/** The percentage of the exercises and supersets that are done. Who merely says that he has trained gives none. */
export function workoutCompliance(items: WorkoutItem[]): number | undefined {
  const work = items.filter(isWork)
  if (!work.length) return 100
  return work.some(isTouched) ? Math.round((100 * work.filter(isDone).length) / work.length) : undefined
}

/** The `Images` ids that the items name. */
export const picturesOf = (items: WorkoutItem[]): string[] => [
  ...new Set(items.flatMap((item) => {
    if (item.type === 'superset') return item.supersetExercises.flatMap((each) => each.supersetImages_provisional || [])
    return (item.type === 'simple' && item.images_provisional) || []
  })),
]
