import { type Draft, useDraft } from '@/client/platform/drafts/useDraft'
import type { WorkoutCopy } from '@/collections/workouts'
import { draftOf, type WorkoutDraft, workoutOf } from './items'

interface Opened {
  source?: WorkoutCopy
  version?: string
  isReadOnly?: boolean
  keepsAsNew?: boolean
}

/** One of the library is the same draft in the dialog and on its own page. */
export function useWorkoutDraft(purpose: string, opened: Opened): Draft<WorkoutDraft> {
  const { source, version, isReadOnly, keepsAsNew } = opened
  return useDraft(`workout ${purpose}`, () => ({ ...draftOf(source), keepsAsNew }), {
    what: 'este workout', version, isReadOnly, entered: workoutOf,
  })
}

/** What the editor gives to be stored. */
export interface Written {
  workout: WorkoutCopy
  /** Makes the call that stores it, which takes over from the draft. */
  send: Draft<WorkoutDraft>['send']
}
