import { confirmDiscard } from '@/client/korvanaViews/common/screen/discard'
import type { WorkoutCopy } from '@/collections/workouts'
import { type Draft, draftOf, workoutOf } from './items'

export const isChanged = (draft: Draft, source?: WorkoutCopy): boolean =>
  JSON.stringify(workoutOf(draft)) !== JSON.stringify(workoutOf(draftOf(source)))

export const mayDiscard = (): Promise<boolean> => confirmDiscard('este workout')
