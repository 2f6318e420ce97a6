import type { SimpleItem, SupersetItem, WorkoutItem } from '@/collections/workouts'

/** What is there to be done; rests and titles are not. */
export const isWork = (item: WorkoutItem): item is SimpleItem | SupersetItem =>
  item.type === 'simple' || item.type === 'superset'

/** The percentage of the exercises and supersets that are marked as completed. */
export function workoutCompliance(items: WorkoutItem[]): number {
  const work = items.filter(isWork)
  const done = work.filter(({ status }) => status === 'completed')
  return work.length ? Math.round((100 * done.length) / work.length) : 100
}

/** The `Images` ids that the items name. */
export const picturesOf = (items: WorkoutItem[]): string[] => [
  ...new Set(items.flatMap((item) => {
    if (item.type === 'superset') return item.supersetExercises.flatMap((each) => each.supersetImages_provisional || [])
    return (item.type === 'simple' && item.images_provisional) || []
  })),
]
