import { type Illustrated, mediaOf } from '@/both/training/media'
import { pictureOf } from '../library/media'

export const noPicture = '/img/no_video.jpg'

/** Returns the picture of an exercise. A photo appears once `allExercisesImages` has loaded its record. */
export const exerciseImage = (exercise: Illustrated): string | undefined => pictureOf(mediaOf(exercise), noPicture)
