import { versionOf } from '@/both/platform/versions'
import { isWhole } from '@/both/training/rows'
import { Workouts } from '@/client/platform/collections'
import { type Purpose, type RecordDraft, useDraft } from '@/client/platform/drafts/useDraft'
import type { WorkoutEvent } from '@/collections/calEvents'
import type { Workout, WorkoutCopy } from '@/collections/workouts'
import { draftOf, type WorkoutDraft, workoutOf } from './items'

/** The record that contains the workout: a workout of the library, or a client's event. */
type Stored = Workout | WorkoutEvent

export interface Opened {
  /** The key of the draft: this workout, or a new one for a client and a day. */
  of: Purpose
  /** Returns the stored record. Missing for a new workout, and for the workout of a program's task. */
  record?(): Stored | undefined
  /** The initial content if there is no record. */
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

/** Returns the options for a workout of the library, or for a new one. The dialog and the page share its draft. */
export const ofLibrary = (id?: string) => ({ of: ['workout', id] as const, record: () => Workouts.whole(id, isWhole) })

/** The content of the editor, to be saved. */
export interface Written {
  workout: WorkoutCopy
  /** Makes the call that saves the workout (`Draft.send`). */
  send: Kept['send']
}
