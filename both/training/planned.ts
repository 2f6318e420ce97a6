import type { ItemResult, SimpleItem, SupersetMember, WorkoutItem } from '@/collections/workouts'

/** An exercise of a workout, told alike whether it stands alone or in a superset. */
export interface PlannedExercise {
  exerciseId: string
  /** As it was called when it was planned. */
  name: string
  /** In a superset, its rounds. */
  sets: number | string
  target: string
  /** The target as it is shown: "4 series x 10" for an exercise that stands alone. */
  goal: string
  /** Seconds. */
  rest: string
  notes: string
  result?: ItemResult
  /** What the workout holds. */
  stored: SimpleItem | SupersetMember
}

/** One for a simple item, its members for a superset, none for a rest or a title. */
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

/** "4 series x 10" */
export const setsText = (sets: number | string, target: string): string =>
  target ? `${sets} series x ${target}` : `${sets} series`
