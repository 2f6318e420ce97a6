import { ref } from 'vue'
import { openDialog } from '@/client/platform/dialogs/dialogs'

/** What the dialog shows: "new", or a food of the cache. */
export const foodId = ref('')

export function openFood(id = 'new'): Promise<void> {
  foodId.value = id
  return openDialog('newFoodModal')
}

/** Set anew by every save of the form. */
export const lastSaved = ref<{ _id: string }>()
