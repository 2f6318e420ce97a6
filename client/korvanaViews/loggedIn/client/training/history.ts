import { shallowRef } from 'vue'
import { openDialog } from '@/client/platform/dialogs/dialogs'

/** The exercise whose history is shown. */
export const exerciseHistoryBasicData = shallowRef<{ exerciseId: string; name: string }>()

export function showHistory(exerciseId: string, name: string): Promise<void> {
  exerciseHistoryBasicData.value = { exerciseId, name }
  return openDialog('exerciseHistoryModal')
}
