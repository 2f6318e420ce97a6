import { ref } from 'vue'
import { itemDialog } from '@/client/korvanaViews/common/library/itemDialog'
import { Exercises } from '@/client/platform/collections'

export const { open: openExercise, use: useExerciseDialog } = itemDialog('viewExerciseModal', Exercises)

/** The name of the exercise that was created last. Every new one sets a new object, which triggers the watchers. */
export const lastWritten = ref<{ name: string }>()
