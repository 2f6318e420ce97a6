import type { Content } from '@/both/library'
import { asTags } from '@/both/training/tags'
import type { Exercise } from '@/collections/workouts'

/** An exercise while it is written. It keeps both the link and the photos: the choice decides only when it is saved. */
export interface Draft {
  name: string
  description: string
  tags: string[]
  media: 'video' | 'image' | 'none'
  url: string
  images: string[]
}

export function draftOf(exercise?: Content<Exercise>): Draft {
  const { name = '', description = '', tags = [], url, images } = exercise ?? {}
  const photos = [...(images || [])]
  const withoutVideo = photos.length ? 'image' : 'none'
  const media = url || !exercise ? 'video' : withoutVideo
  return { name, description, tags: [...tags], media, url: url || '', images: photos }
}

export const exerciseOf = ({ name, description, tags, media, url, images }: Draft): Content<Exercise> => ({
  name: name.trim(),
  description,
  tags: asTags(tags),
  url: media === 'video' && url.trim(),
  images: media === 'image' && [...images],
})
