import { Images } from '@/client/modules/Images'
import type { Media } from '@/collections/library'
import type { SimpleItem, SupersetMember } from '@/collections/workouts'
import { videoStill } from '../video/youtube'

/** An exercise, or its copy in a workout. */
export type Illustrated = Partial<Media> | SimpleItem | SupersetMember

export const noPicture = '/img/no_video.jpg'

export function mediaOf(exercise: Illustrated): Partial<Media> {
  if ('supersetName_provisional' in exercise) {
    return { url: exercise.supersetUrl_provisional, images: exercise.supersetImages_provisional }
  }
  if ('name_provisional' in exercise) return { url: exercise.url_provisional, images: exercise.images_provisional }
  return exercise
}

/** The still of its video, else its first photo (nothing until `allExercisesImages` brings it), else a stand-in. */
export function exerciseImage(exercise: Illustrated): string | undefined {
  const { url, images } = mediaOf(exercise)
  const [first] = images || []
  return videoStill(url) ?? (first ? Images.link(first) : noPicture)
}
