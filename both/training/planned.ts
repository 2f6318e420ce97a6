import type { ItemResult, SimpleItem, SupersetMember, WorkoutItem } from '@/collections/workouts'

/** An exercise of a workout, in the same form whether it stands alone or in a superset. */
export interface PlannedExercise {
  exerciseId: string
  /** The exercise's name at the time of planning. */
  name: string
  /** In a superset, the number of rounds. */
  sets: number | string
  target: string
  /** The target as it is shown: "4 series x 10" for an exercise that stands alone. */
  goal: string
  /** Seconds. */
  rest: string
  notes: string
  result?: ItemResult
  stored: SimpleItem | SupersetMember
}

/** Returns the exercises of an item: one for a simple item, a superset's members, and none for a rest or a title. */
export function exercisesOf(item: WorkoutItem): PlannedExercise[] {
  if (item.type === 'simple') {
    const { exerciseId, name_provisional: name, sets, target, rest, notes = '', result } = item
    return [{ exerciseId, name, sets, target, goal: setsText(sets, target), rest, notes, result, stored: item }]
  }
  if (item.type !== 'superset') return []
  return item.supersetExercises.map((member) => ({
    exerciseId: member.supersetExerciseId,
    name: member.supersetName_provisional,
    sets: item.rounds,
    target: member.supersetTarget,
    goal: member.supersetTarget,
    rest: member.supersetRest,
    notes: member.supersetNotes ?? '',
    result: member.result,
    stored: member,
  }))
}

/** Returns a text such as "4 series x 10". */
export const setsText = (sets: number | string, target: string): string =>
  target ? `${sets} series x ${target}` : `${sets} series`
