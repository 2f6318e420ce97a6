import { itemDialog } from '@/client/korvanaViews/common/library/itemDialog'
import { Exercises } from '@/client/platform/collections'

export const { open: openExercise, use: useExerciseDialog } = itemDialog('viewExerciseModal', Exercises)
