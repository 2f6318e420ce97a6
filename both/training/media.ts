import type { Media } from '@/collections/library'
import type { SimpleItem, SupersetMember, WorkoutItem } from '@/collections/workouts'
import { drawingsOf } from './drawings'
import { exercisesOf } from './planned'

/** An exercise, or its copy in a workout. */
export type Illustrated = Partial<Media> | SimpleItem | SupersetMember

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

/** Returns the media of a planned exercise. The catalogue's drawings are added, which older workouts do not contain. */
const copied = (exerciseId: string, url: Media['url'], images: Media['images']): Media =>
  ({ url, images: images || (!url && drawingsOf(exerciseId)) })

/** Returns the media of the first four exercises that have any, for lists that do not contain the exercises. */
export function coverOf(items: WorkoutItem[]): Partial<Media>[] {
  const media = new Map(items.flatMap(exercisesOf).map(({ exerciseId, stored }) => [exerciseId, mediaOf(stored)]))
  return [...media.values()].filter(({ url, images }) => url || (images && images.length)).slice(0, 4)
}
