import { versionOf } from '@/both/platform/versions'
import { isWhole } from '@/both/training/rows'
import { Workouts } from '@/client/platform/collections'
import { type Purpose, type RecordDraft, useDraft } from '@/client/platform/drafts/useDraft'
import type { WorkoutEvent } from '@/collections/calEvents'
import type { Workout, WorkoutCopy } from '@/collections/workouts'
import { draftOf, type WorkoutDraft, workoutOf } from './items'

/** Where a workout is stored: in the library, or in a client's event. */
type Stored = Workout | WorkoutEvent

export interface Opened {
  /** Names the draft: this workout, or a new one for that client and day. */
  of: Purpose
  /** There is none for a new one, nor for that of a program's task. */
  record?(): Stored | undefined
  /** What such a one begins with. */
  source?: WorkoutCopy
  isReadOnly?: boolean
  keepsAsNew?: boolean
}

type Kept = RecordDraft<Stored, WorkoutDraft>

const workoutIn = (stored: Stored): WorkoutCopy => ('workout' in stored ? stored.workout : stored)

export function useWorkoutDraft({ of, source, record = () => undefined, isReadOnly, keepsAsNew }: Opened): Kept {
  const begin = (stored?: Stored) => ({ ...draftOf(stored ? workoutIn(stored) : source), keepsAsNew })
  return useDraft(of, begin, { what: 'este workout', record, version: versionOf, isReadOnly, entered: workoutOf })
}

/** One of the library, or a new one: the same draft in the dialog and on its own page. */
export const ofLibrary = (id?: string) => ({ of: ['workout', id] as const, record: () => Workouts.whole(id, isWhole) })

/** What the editor gives to be stored. */
export interface Written {
  workout: WorkoutCopy
  /** Makes the call that stores it, which takes over from the draft. */
  send: Kept['send']
}
