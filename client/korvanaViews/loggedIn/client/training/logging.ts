import { isSettled, isTouched, isWork } from '@/both/training/items'
import { exercisesOf, type PlannedExercise } from '@/both/training/planned'
import type { ResultTime } from '@/collections/calEvents'
import type { Instant } from '@/collections/types'
import type { ItemStatus, SetResult, WorkoutItem } from '@/collections/workouts'

/** Functions that log results in a workout's items. An exercise may occur twice, so positions identify the items. */

export interface SetPlace {
  position: number
  /** The position within a superset, or 0 for a simple item. */
  member: number
  set: number
}

/** The most sets that the server accepts. */
const mostSets = 1000

/** Returns one entry for each planned set or round, even if none is stored. */
export const setsOf = ({ sets, result }: PlannedExercise): SetResult[] =>
  Array.from({ length: Math.min(Number(sets) || 0, mostSets) }, (_, index) =>
    ({ reps: '', weight: '', ...result?.sets[index] }))

/** Returns a copy in which every exercise has its full list of sets. */
export function withAllSets(items: WorkoutItem[]): WorkoutItem[] {
  const copy = structuredClone(items)
  for (const exercise of copy.flatMap(exercisesOf)) exercise.stored.result = { sets: setsOf(exercise) }
  return copy
}

export function withSet(items: WorkoutItem[], { position, member, set }: SetPlace, typed: Partial<SetResult>) {
  const copy = withAllSets(items)
  const entry = copy.map(exercisesOf)[position]?.[member]?.result?.sets[set]
  if (entry) Object.assign(entry, typed)
  return copy
}

export function withStatus(items: WorkoutItem[], position: number, status: ItemStatus): WorkoutItem[] {
  const copy = withAllSets(items)
  const item = copy[position]
  if (item && isWork(item)) item.status = status
  return copy
}

/** Returns the item whose turn it is: the last one with a result until it is settled, then the next open one. */
export function turnOf(items: WorkoutItem[]): WorkoutItem | undefined {
  const reached = Math.max(0, items.findLastIndex(isTouched))
  return [...items.slice(reached), ...items].find((item) => isWork(item) && !isSettled(item))
}

export function elapsedSince(start: Instant, now = Date.now()): ResultTime {
  // Never negative: the device's clock may have been set back.
  const seconds = Math.max(0, Math.floor((now - Date.parse(start)) / 1000))
  return {
    hours: String(Math.floor(seconds / 3600)),
    minutes: String(Math.floor(seconds / 60) % 60),
    seconds: String(seconds % 60),
  }
}
