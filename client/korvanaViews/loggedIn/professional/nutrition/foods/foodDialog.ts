import { ref } from 'vue'
import { itemDialog } from '@/client/korvanaViews/common/library/itemDialog'
import { Food as Foods } from '@/client/platform/collections'
import type { Food } from '@/collections/nutrition'

export const { open: openFood, use: useFoodDialog } = itemDialog('newFoodModal', Foods)

/** The food that the form has saved last. Every save sets a new object, which triggers the watchers. */
export const lastSaved = ref<Pick<Food, '_id' | 'name' | 'type'>>()
