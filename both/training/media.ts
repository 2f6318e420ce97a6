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

/** Workouts that were planned before the catalogue was drawn have copied no picture of it. */
const copied = (exerciseId: string, url: Media['url'], images: Media['images']): Media =>
  ({ url, images: images || (!url && drawingsOf(exerciseId)) })

/** What the first exercises show that show anything, for lists that leave out the exercises. */
export function coverOf(items: WorkoutItem[]): Partial<Media>[] {
  const media = new Map(items.flatMap(exercisesOf).map(({ exerciseId, stored }) => [exerciseId, mediaOf(stored)]))
  return [...media.values()].filter(({ url, images }) => url || (images && images.length)).slice(0, 4)
}
