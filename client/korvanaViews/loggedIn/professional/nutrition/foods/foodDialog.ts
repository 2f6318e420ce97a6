import { ref } from 'vue'
import { itemDialog } from '@/client/korvanaViews/common/library/itemDialog'
import { Food } from '@/client/platform/collections'

export const { open: openFood, use: useFoodDialog } = itemDialog('newFoodModal', Food)

/** Set anew by every save of the form. */
export const lastSaved = ref<{ _id: string }>()
