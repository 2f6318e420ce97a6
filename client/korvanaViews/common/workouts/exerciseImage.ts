import { type Illustrated, mediaOf } from '@/both/training/media'
import { pictureOf } from '../library/media'

export const noPicture = '/img/no_video.jpg'

/** A photo shows once `allExercisesImages` brings it. */
export const exerciseImage = (exercise: Illustrated): string | undefined => pictureOf(mediaOf(exercise), noPicture)
