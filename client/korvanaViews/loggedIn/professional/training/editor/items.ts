import { isWork } from '@/both/training/items'
import { withIds, withNeededIds } from '@/both/training/logged'
import { randomId } from '@/client/platform/randomId'
import type {
  BlockItem, Exercise, RestItem, SimpleItem, SupersetItem, SupersetMember, WorkoutCopy, WorkoutItem,
} from '@/collections/workouts'

/** The items of a workout in its editor, and the actions on them. */

/** An item in the editor. It keeps its selection when it is moved, and its key distinguishes it from an equal one. */
export interface Row {
  key: string
  item: WorkoutItem
  isSelected: boolean
}

export interface WorkoutDraft extends Omit<WorkoutCopy, '_id' | 'exercises'> {
  rows: Row[]
  /** True to save the workout of a task as a new one in the library, too. */
  keepsAsNew?: boolean
  /** The id of that workout, once it is saved. If the server then refuses the task, a retry must not save it twice. */
  keptId?: string
}

export const rowOf = (item: WorkoutItem): Row => ({ key: randomId(), item, isSelected: false })

/** Returns a deep copy. `structuredClone` fails on reactive objects. */
const copyOf = <T>(value: T): T => JSON.parse(JSON.stringify(value))

/** Returns a copy of the workout as a draft, or an empty one, without an id: it may be saved as another workout. */
export function draftOf(workout?: WorkoutCopy): WorkoutDraft {
  const { _id, exercises, ...written } = copyOf({ name: '', description: '', exercises: [], ...workout })
  // The client may be doing the workout. With ids, his results stay with their exercises when these are moved.
  return { ...written, rows: withIds(exercises).map(rowOf) }
}

export const workoutOf = ({ rows, ...written }: WorkoutDraft): WorkoutCopy =>
  ({ ...written, exercises: withNeededIds(copyOf(rows.map(({ item }) => item))) })

// New items

const defaults = { sets: 3, rest: '30', status: 'pending' } as const
/** Seconds. By default, there is no rest between the exercises of a round. */
const usualInRound = '0'

type Picked = Pick<Exercise, '_id' | 'name' | 'url' | 'images'>

export const simpleItem = ({ _id, name, url, images }: Picked): SimpleItem => ({
  type: 'simple',
  exerciseId: _id,
  name_provisional: name,
  url_provisional: url,
  images_provisional: images,
  target: '',
  notes: '',
  ...defaults,
})

export const restItem = (rows: readonly Row[]): RestItem =>
  ({ type: 'rest', exerciseId: freeId('rest', rows), rest: defaults.rest, status: 'pending' })

export const blockItem = (rows: readonly Row[]): BlockItem =>
  ({ type: 'block', blockId: freeId('block', rows), titleBlock: '', status: 'pending' })

function freeId(kind: WorkoutItem['type'], rows: readonly Row[]): string {
  const id = `${kind}${Math.floor(Math.random() * 100_000)}`
  const isTaken = rows.some(({ item }) => (item.type === 'block' ? item.blockId : item.exerciseId) === id)
  return isTaken ? freeId(kind, rows) : id
}

/** The maximum of sets and rounds, since the client sees a line for each. */
export const mostSets = 100

/** Returns a typed number of sets or rounds as it is stored. */
export function countOf(typed: string): number | string {
  const count = Math.floor(Number(typed))
  return count >= 1 ? String(Math.min(count, mostSets)) : 1
}

// Actions on the selected items

const unselected = (rows: readonly Row[]) => rows.map((row) => ({ ...row, isSelected: false }))

export const withoutSelected = (rows: readonly Row[]): Row[] => rows.filter(({ isSelected }) => !isSelected)

/** Returns the selected rows that can join a superset. Rests and blocks cannot: they stay in the list. */
const groupable = (rows: readonly Row[]) => rows.filter(({ item, isSelected }) => isSelected && isWork(item))

export const canGroup = (rows: readonly Row[]): boolean => groupable(rows).length > 1

/** Joins the selected exercises and supersets into one superset, in the place of the first of them. */
export function grouped(rows: readonly Row[]): Row[] {
  if (!canGroup(rows)) return [...rows]
  const joined = groupable(rows)
  const superset: SupersetItem = {
    type: 'superset',
    exerciseId: freeId('superset', rows),
    rounds: joined.map(({ item }) => countIn(item)).find((count) => Number(count) !== defaults.sets) ?? defaults.sets,
    supersetExercises: joinMembers(joined.map(({ item }) => membersIn(item))),
    status: 'pending',
  }
  return unselected(rows.flatMap((row) => (row === joined[0] ? rowOf(superset) : joined.includes(row) ? [] : row)))
}

export function canSplit(rows: readonly Row[]): boolean {
  const selected = rows.filter(({ isSelected }) => isSelected)
  return selected.length === 1 && selected[0]?.item.type === 'superset'
}

/** Replaces the selected superset with its exercises. */
export const split = (rows: readonly Row[]): Row[] =>
  canSplit(rows) ? rows.flatMap((row) => (row.isSelected ? exercisesIn(row.item).map(rowOf) : row)) : [...rows]

/** Returns the sets of an exercise or the rounds of a superset, which become the rounds of the joined one. */
const countIn = (item: WorkoutItem) =>
  (item.type === 'superset' ? item.rounds : item.type === 'simple' ? item.sets : defaults.sets)

/**
 * Joins supersets and exercises, each given by its members. A round ends with the rest of the largest that has one.
 * Rests within a superset stay the same. `restAlone` stores an exercise's own rest, which returns after a split.
 */
function joinMembers(joined: SupersetMember[][]): SupersetMember[] {
  const bySize = joined.toSorted((one, other) => one.length - other.length)
  const ends = bySize.flatMap((members) => members.slice(-1))
  const last = ends.findLast(({ supersetRest }) => supersetRest !== usualInRound)?.supersetRest ?? usualInRound
  const members = joined.flat()
  return members.map((member) => ({
    ...member,
    restAlone: restAlone(member),
    supersetRest: member === members.at(-1) ? last : ends.includes(member) ? usualInRound : member.supersetRest,
  }))
}

const restAlone = (member: SupersetMember) =>
  member.restAlone ?? (member.supersetRest === usualInRound ? defaults.rest : member.supersetRest)

function membersIn(item: WorkoutItem): SupersetMember[] {
  if (item.type === 'superset') return item.supersetExercises.map((member) => ({ ...member, result: undefined }))
  return item.type === 'simple' ? [asMember(item)] : []
}

const exercisesIn = (item: WorkoutItem): SimpleItem[] =>
  (item.type === 'superset' ? item.supersetExercises.map((member) => asSimple(member, item.rounds)) : [])

const asMember = (item: SimpleItem): SupersetMember => ({
  itemId: item.itemId,
  supersetExerciseId: item.exerciseId,
  supersetName_provisional: item.name_provisional,
  supersetUrl_provisional: item.url_provisional,
  supersetImages_provisional: item.images_provisional,
  supersetTarget: item.target,
  supersetRest: item.rest === defaults.rest ? usualInRound : item.rest,
  restAlone: item.rest,
  supersetNotes: item.notes,
})

const asSimple = (member: SupersetMember, rounds: SupersetItem['rounds']): SimpleItem => ({
  type: 'simple',
  itemId: member.itemId,
  exerciseId: member.supersetExerciseId,
  name_provisional: member.supersetName_provisional,
  url_provisional: member.supersetUrl_provisional,
  images_provisional: member.supersetImages_provisional,
  target: member.supersetTarget,
  notes: member.supersetNotes,
  ...defaults,
  sets: rounds,
  rest: restAlone(member),
})
