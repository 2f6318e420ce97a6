import { drawingsOf } from '@/both/training/drawings'
import type { Media } from '@/collections/library'
import type { SimpleItem, SupersetMember } from '@/collections/workouts'
import { pictureOf } from '../library/media'

/** An exercise, or its copy in a workout. */
export type Illustrated = Partial<Media> | SimpleItem | SupersetMember

export const noPicture = '/img/no_video.jpg'

export function mediaOf(exercise: Illustrated): Partial<Media> {
  if ('supersetName_provisional' in exercise) {
    const { supersetExerciseId, supersetUrl_provisional: url, supersetImages_provisional: images } = exercise
    return copied(supersetExerciseId, url, images)
  }
  if ('name_provisional' in exercise) {
    return copied(exercise.exerciseId, exercise.url_provisional, exercise.images_provisional)
  }
  return exercise
}

/** Workouts that were planned before the catalogue was drawn have copied no picture of it. */
const copied = (exerciseId: string, url: Media['url'], images: Media['images']): Media =>
  ({ url, images: images || (!url && drawingsOf(exerciseId)) })

/** A photo shows once `allExercisesImages` brings it. */
export const exerciseImage = (exercise: Illustrated): string | undefined => pictureOf(mediaOf(exercise), noPicture)
