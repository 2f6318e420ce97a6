import { ref } from 'vue'
import { openDialog } from '@/client/platform/dialogs/dialogs'

/** What the dialog shows: "new", or an exercise of the cache. */
export const exerciseId = ref('')

export function openExercise(id = 'new'): Promise<void> {
  exerciseId.value = id
  return openDialog('viewExerciseModal')
}
