import type { Content } from '@/both/library'
import { asTags } from '@/both/training/tags'
import { chosenMedia, type MediaDraft, mediaDraftOf } from '@/client/korvanaViews/common/library/mediaDraft'
import type { Exercise } from '@/collections/workouts'

/** The values of the exercise form. */
export interface Draft extends MediaDraft {
  name: string
  description: string
  tags: string[]
}

export function draftOf(exercise?: Content<Exercise>): Draft {
  const { name = '', description = '', tags = [] } = exercise ?? {}
  return { name, description, tags: [...tags], ...mediaDraftOf(exercise) }
}

export const exerciseOf = (draft: Draft): Content<Exercise> =>
  ({ name: draft.name.trim(), description: draft.description, tags: asTags(draft.tags), ...chosenMedia(draft) })
