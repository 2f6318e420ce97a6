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

/** The percentage of the exercises and supersets that are done. */
export function workoutCompliance(items: WorkoutItem[]): number {
  const work = items.filter(isWork)
  const done = work.filter(isDone)
  return work.length ? Math.round((100 * done.length) / work.length) : 100
}

/** The `Images` ids that the items name. */
export const picturesOf = (items: WorkoutItem[]): string[] => [
  ...new Set(items.flatMap((item) => {
    if (item.type === 'superset') return item.supersetExercises.flatMap((each) => each.supersetImages_provisional || [])
    return (item.type === 'simple' && item.images_provisional) || []
  })),
]
