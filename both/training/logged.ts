import type {
  ItemResult, ItemStatus, SimpleItem, SupersetItem, SupersetMember, WorkoutItem,
} from '@/collections/workouts'
import { isWork, recordedSets } from './items'

/** What a client logs of a workout finds its exercise again, whatever the trainer has changed of the plan meanwhile. */

/** What a mark or a result can be of. */
type Part = SimpleItem | SupersetItem | SupersetMember

function partsOf(item: WorkoutItem): Part[] {
  if (item.type === 'superset') return [item, ...item.supersetExercises]
  return item.type === 'simple' ? [item] : []
}

/**
 * By their ids in the workout. Those that have none yet are called after their exercise, with a number where it
 * repeats: the same on every device for as long as nobody edits the list.
 */
function byId(items: WorkoutItem[]): Map<string, Part> {
  const parts = new Map<string, Part>()
  const nameless = items.flatMap(partsOf).filter((part) => {
    if (!part.itemId || parts.has(part.itemId)) return true
    parts.set(part.itemId, part)
    return false
  })
  for (const part of nameless) {
    const name = 'exerciseId' in part ? part.exerciseId : part.supersetExerciseId
    let id = name
    for (let count = 2; parts.has(id); count++) id = `${name}-${count}`
    parts.set(id, part)
  }
  return parts
}

/** Each exercise keeps its id from here on, also when others are put before it or taken away. */
export function withIds(items: WorkoutItem[]): WorkoutItem[] {
  const copy = structuredClone(items)
  for (const [itemId, part] of byId(copy)) part.itemId = itemId
  return copy
}

/** Ids are stored only where the list has come to be such that they could not be told without. */
export function withNeededIds(items: WorkoutItem[]): WorkoutItem[] {
  const bare = structuredClone(items)
  for (const part of bare.flatMap(partsOf)) delete part.itemId
  const told = [...byId(bare).keys()]
  return items.flatMap(partsOf).every(({ itemId }, at) => !itemId || itemId === told[at]) ? bare : items
}

/** The plan with the marks and results of `logged`. What was done of an exercise that has left it stands below. */
export function withLogged(planned: WorkoutItem[], logged: WorkoutItem[]): WorkoutItem[] {
  const items = structuredClone(planned)
  const rest = byId(logged)
  for (const [id, part] of byId(items)) {
    const own: { status?: ItemStatus; result?: ItemResult } = rest.get(id) ?? {}
    rest.delete(id)
    if (own.status && 'status' in part) part.status = own.status
    if (own.result && !('rounds' in part)) part.result = own.result
  }
  const gone = new Set(rest.values())
  return [...items, ...logged.flatMap((item) => doneOf(item, gone))]
}

/** Nobody asks for more of it: what was begun is done. */
function doneOf(item: WorkoutItem, gone: Set<Part>): WorkoutItem[] {
  if (!isWork(item)) return []
  const isDone = (exercise: SimpleItem | SupersetMember) =>
    gone.has(exercise) && (item.status === 'completed' || recordedSets(exercise.result).length > 0)
  const status = item.status === 'missed' ? 'missed' : 'completed'
  if (item.type === 'simple') return isDone(item) ? [{ ...item, status }] : []
  const supersetExercises = item.supersetExercises.filter(isDone)
  return supersetExercises.length ? [{ ...item, supersetExercises, status }] : []
}
