import type { Media } from '@/collections/library'
import type { SimpleItem, SupersetMember } from '@/collections/workouts'
import { pictureOf } from '../library/media'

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

/** A photo shows once `allExercisesImages` brings it. */
export const exerciseImage = (exercise: Illustrated): string | undefined => pictureOf(mediaOf(exercise), noPicture)
