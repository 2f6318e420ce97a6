import { shallowRef } from 'vue'
import { closeDialog, openDialog } from '@/client/platform/dialogs/dialogs'
import type { WorkoutCopy } from '@/collections/workouts'
import type { Opened, Written } from './workoutDraft'

/** What the editor's dialog is opened for. */
export interface Purpose<Outcome> extends Pick<Opened, 'of' | 'record'> {
  /** What is changed; without it a workout is written from nothing. */
  source?: WorkoutCopy
  /** The workout goes to the library itself, and not into a task. */
  isForLibrary?: boolean
  /**
   * Stores what was written; when it throws, the editor stays open with all that is in it. The id tells that the
   * trainer has also kept the workout as a new one of his library.
   */
  save(written: Written, keptId?: string): Promise<Outcome>
}

interface Editing extends Purpose<void> {
  /** Tells one opening from the next. */
  key: symbol
  /** The dialog has closed, in whichever way. */
  end(): void
}

export const editing = shallowRef<Editing>()

/** Opens the editor. Once it has closed, gives what saving gave, or nothing when nothing was saved. */
export function edit<Outcome>(purpose: Purpose<Outcome>): Promise<Outcome | undefined> {
  editing.value?.end()
  return new Promise((resolve) => {
    let outcome: Outcome | undefined
    editing.value = {
      ...purpose,
      key: Symbol('opening'),
      async save(written, keptId) {
        outcome = await purpose.save(written, keptId)
        await closeDialog('viewWorkoutModal')
      },
      end() {
        editing.value = undefined
        resolve(outcome)
      },
    }
    void openDialog('viewWorkoutModal')
  })
}
