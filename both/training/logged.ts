import type {
  ItemResult, ItemStatus, SetResult, SimpleItem, SupersetItem, SupersetMember, WorkoutItem,
} from '@/collections/workouts'
import { changesOf } from '../platform/edits'
import { isWork, recordedSets } from './items'

/** Matches what a client has logged with the exercises of the plan, even if the trainer has changed it since. */

/** The parts of a workout that can have a mark or a result. */
type Part = SimpleItem | SupersetItem | SupersetMember
interface Logged {
  status?: ItemStatus
  result?: ItemResult
}

function partsOf(item: WorkoutItem): Part[] {
  if (item.type === 'superset') return [item, ...item.supersetExercises]
  return item.type === 'simple' ? [item] : []
}

/**
 * Returns the parts of a workout by their ids. A part without an id gets that of its exercise, with a number if the
 * exercise is repeated. This is the same on every device, as long as nobody edits the list.
 */
function byId(items: WorkoutItem[]): Map<string, Part> {
  const parts = new Map<string, Part>()
  const nameless = items.flatMap(partsOf).filter((part) => {
    if (!part.itemId || parts.has(part.itemId)) return true
    parts.set(part.itemId, part)
    return false
  })
  const counts = new Map<string, number>()
  for (const part of nameless) {
    const name = 'exerciseId' in part ? part.exerciseId : part.supersetExerciseId
    let count = counts.get(name) ?? 1
    const numbered = () => (count > 1 ? `${name}-${count}` : name)
    while (parts.has(numbered())) count++
    parts.set(numbered(), part)
    counts.set(name, count)
  }
  return parts
}

/** Gives each part an id, which it keeps when others are inserted before it or removed. */
export function withIds(items: WorkoutItem[]): WorkoutItem[] {
  const copy = structuredClone(items)
  for (const [itemId, part] of byId(copy)) part.itemId = itemId
  return copy
}

/** Removes the ids if `byId` would find the same ones without them. Otherwise they have to be stored. */
export function withNeededIds(items: WorkoutItem[]): WorkoutItem[] {
  const bare = structuredClone(items)
  for (const part of bare.flatMap(partsOf)) delete part.itemId
  const derived = [...byId(bare).keys()]
  return items.flatMap(partsOf).every(({ itemId }, at) => !itemId || itemId === derived[at]) ? bare : items
}

/**
 * Returns the plan with the marks and results of `logged`. What was done of exercises that are no longer in the plan is
 * added at the end. `known` is the workout with which logging began: what has not changed since then was not touched,
 * and keeps what another device has logged in the meantime.
 */
export function withLogged(planned: WorkoutItem[], logged: WorkoutItem[], known: WorkoutItem[] = []): WorkoutItem[] {
  const items = structuredClone(planned)
  const rest = byId(logged)
  const before = byId(known)
  for (const [id, part] of byId(items)) {
    const own: Logged = rest.get(id) ?? {}
    const was: Logged | undefined = before.get(id)
    rest.delete(id)
    if (own.status && own.status !== was?.status && 'status' in part) part.status = own.status
    if (own.result && !('rounds' in part)) {
      part.result = was ? { sets: withSets(part.result?.sets, own.result.sets, was.result?.sets) } : own.result
    }
  }
  const gone = new Set(rest.values())
  return [...items, ...logged.flatMap((item) => doneOf(item, gone))]
}

const withSets = (stored: SetResult[] = [], own: SetResult[], was: SetResult[] = []): SetResult[] => [
  ...own.map((set, at) => ({ ...set, ...stored[at], ...changesOf(set, { reps: '', weight: '', ...was[at] }) })),
  ...stored.slice(Math.max(own.length, was.length)),
]

/** Returns what was done of an item that is no longer in the plan. It counts as completed: nobody asks for the rest. */
function doneOf(item: WorkoutItem, gone: Set<Part>): WorkoutItem[] {
  if (!isWork(item)) return []
  const isDone = (exercise: SimpleItem | SupersetMember) =>
    gone.has(exercise) && (item.status === 'completed' || recordedSets(exercise.result).length > 0)
  const status = item.status === 'missed' ? 'missed' : 'completed'
  if (item.type === 'simple') return isDone(item) ? [{ ...item, status }] : []
  const supersetExercises = item.supersetExercises.filter(isDone)
  return supersetExercises.length ? [{ ...item, supersetExercises, status }] : []
}
