import { shallowRef } from 'vue'
import { closeDialog, openDialog } from '@/client/platform/dialogs/dialogs'
import type { WorkoutCopy } from '@/collections/workouts'
import type { Opened, Written } from './workoutDraft'

/** The options with which the dialog of the workout editor opens. */
export interface EditorOptions<Outcome> extends Pick<Opened, 'of' | 'record'> {
  /** The workout that is edited. Without it, the editor is empty at first. */
  source?: WorkoutCopy
  /** True to save the workout in the library instead of a task. */
  isForLibrary?: boolean
  /**
   * Saves the workout. If this throws, the editor stays open with its content. `keptId` is the workout's id in the
   * library, if the trainer has also saved it there as a new one.
   */
  save(written: Written, keptId?: string): Promise<Outcome>
}

interface Editing extends EditorOptions<void> {
  /** Identifies this opening of the dialog. */
  key: symbol
  /** Called when the dialog has closed, for whatever reason. */
  end(): void
}

export const editing = shallowRef<Editing>()

/** Opens the editor. Once it has closed, returns the result of `save`, or undefined if nothing was saved. */
export function edit<Outcome>(options: EditorOptions<Outcome>): Promise<Outcome | undefined> {
  editing.value?.end()
  return new Promise((resolve) => {
    let outcome: Outcome | undefined
    editing.value = {
      ...options,
      key: Symbol('opening'),
      async save(written, keptId) {
        outcome = await options.save(written, keptId)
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
