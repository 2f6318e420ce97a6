import type { WorkoutItem } from '@/collections/workouts'

/** The percentage of the exercises and supersets that are marked as completed; rests and titles do not count. */
export function workoutCompliance(items: WorkoutItem[]): number {
  const work = items.filter(({ type }) => type === 'simple' || type === 'superset')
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
