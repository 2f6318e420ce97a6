import { isWork } from '@/both/training/items'
import { withIds, withNeededIds } from '@/both/training/logged'
import { randomId } from '@/client/platform/randomId'
import type {
  BlockItem, Exercise, RestItem, SimpleItem, SupersetItem, SupersetMember, WorkoutCopy, WorkoutItem,
} from '@/collections/workouts'

/** What the editor does with the items of a workout. */

/** An item while it is edited. Its tick goes wherever it goes, and its key tells it from an equal one. */
export interface Row {
  key: string
  item: WorkoutItem
  isSelected: boolean
}

export interface WorkoutDraft extends Omit<WorkoutCopy, '_id' | 'exercises'> {
  rows: Row[]
  /** Of a task's workout: the trainer wants it in his library too. */
  keepsAsNew?: boolean
  /** There it is already. The task may be refused after that, and the next try must not make a second one. */
  keptId?: string
}

export const rowOf = (item: WorkoutItem): Row => ({ key: randomId(), item, isSelected: false })

/** Not `structuredClone`: it may be part of something reactive. */
const copyOf = <T>(value: T): T => JSON.parse(JSON.stringify(value))

/** Of a workout, which stays as it is; without one, an empty draft. What is written may be saved as another. */
export function draftOf(workout?: WorkoutCopy): WorkoutDraft {
  const { _id, exercises, ...written } = copyOf({ name: '', description: '', exercises: [], ...workout })
  // A client may be doing it: what he has logged stays with its exercise, wherever that is moved.
  return { ...written, rows: withIds(exercises).map(rowOf) }
}

export const workoutOf = ({ rows, ...written }: WorkoutDraft): WorkoutCopy =>
  ({ ...written, exercises: withNeededIds(copyOf(rows.map(({ item }) => item))) })

// New items

const usual = { sets: 3, rest: '30', status: 'pending' } as const
/** Within a round one exercise follows the other. */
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
  ...usual,
})

export const restItem = (rows: readonly Row[]): RestItem =>
  ({ type: 'rest', exerciseId: freeId('rest', rows), rest: usual.rest, status: 'pending' })

export const blockItem = (rows: readonly Row[]): BlockItem =>
  ({ type: 'block', blockId: freeId('block', rows), titleBlock: '', status: 'pending' })

function freeId(kind: WorkoutItem['type'], rows: readonly Row[]): string {
  const id = `${kind}${Math.floor(Math.random() * 100_000)}`
  const isTaken = rows.some(({ item }) => (item.type === 'block' ? item.blockId : item.exerciseId) === id)
  return isTaken ? freeId(kind, rows) : id
}

/** The trainee is shown a line for each set or round. */
export const mostSets = 100

/** A typed number of sets or rounds, as it is stored. */
export function countOf(typed: string): number | string {
  const count = Math.floor(Number(typed))
  return count >= 1 ? String(Math.min(count, mostSets)) : 1
}

// What is done with the selected ones

const unselected = (rows: readonly Row[]) => rows.map((row) => ({ ...row, isSelected: false }))

export const withoutSelected = (rows: readonly Row[]): Row[] => rows.filter(({ isSelected }) => !isSelected)

/** Rests and blocks join no superset: they stay in the list. */
const joining = (rows: readonly Row[]) => rows.filter(({ item, isSelected }) => isSelected && isWork(item))

export const canGroup = (rows: readonly Row[]): boolean => joining(rows).length > 1

/** The selected exercises and supersets as one superset, where the first of them stood. */
export function grouped(rows: readonly Row[]): Row[] {
  if (!canGroup(rows)) return [...rows]
  const joined = joining(rows)
  const superset: SupersetItem = {
    type: 'superset',
    exerciseId: freeId('superset', rows),
    rounds: joined.map(({ item }) => countIn(item)).find((count) => Number(count) !== usual.sets) ?? usual.sets,
    supersetExercises: asRound(joined.map(({ item }) => membersIn(item))),
    status: 'pending',
  }
  return unselected(rows.flatMap((row) => (row === joined[0] ? rowOf(superset) : joined.includes(row) ? [] : row)))
}

export function canSplit(rows: readonly Row[]): boolean {
  const selected = rows.filter(({ isSelected }) => isSelected)
  return selected.length === 1 && selected[0]?.item.type === 'superset'
}

/** The members of the one selected superset, as exercises in its place. */
export const split = (rows: readonly Row[]): Row[] =>
  canSplit(rows) ? rows.flatMap((row) => (row.isSelected ? exercisesIn(row.item).map(rowOf) : row)) : [...rows]

/** Sets become rounds, and rounds sets. */
const countIn = (item: WorkoutItem) =>
  (item.type === 'superset' ? item.rounds : item.type === 'simple' ? item.sets : usual.sets)

/**
 * The rest after one of them now ends the rounds, that of the largest superset if it has one. The rests within a
 * superset stay, and every exercise has its own back when they are split.
 */
function asRound(joined: SupersetMember[][]): SupersetMember[] {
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
  member.restAlone ?? (member.supersetRest === usualInRound ? usual.rest : member.supersetRest)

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
  supersetRest: item.rest === usual.rest ? usualInRound : item.rest,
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
  ...usual,
  sets: rounds,
  rest: restAlone(member),
})
