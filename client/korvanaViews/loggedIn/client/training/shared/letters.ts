import { isWork } from '@/both/training/items'
import type { WorkoutItem } from '@/collections/workouts'

/** Returns A, B … Z, AA, AB. */
const letterOf = (index: number): string =>
  (index < 26 ? '' : letterOf(Math.floor(index / 26) - 1)) + String.fromCodePoint(65 + (index % 26))

/** Returns the letter of each exercise and superset. They begin again under each title, and other items have none. */
export function lettersOf(items: WorkoutItem[]): string[] {
  let count = 0
  return items.map((item) => {
    if (item.type === 'block') count = 0
    return isWork(item) ? letterOf(count++) : ''
  })
}
