import type { LibraryItem, Media } from './library'

export interface Exercise extends LibraryItem, Media {
  description: string
  tags: string[]
}

export interface Workout extends LibraryItem {
  description: string
  exercises: WorkoutItem[]
}

/** A workout inside a calendar event or a program task. If it was created there, it has no library fields. */
export interface WorkoutCopy extends Partial<Omit<Workout, 'cover' | 'version'>> {
  name: string
  description: string
  exercises: WorkoutItem[]
}

export type WorkoutItem = SimpleItem | SupersetItem | RestItem | BlockItem

export type ItemStatus = 'pending' | 'completed' | 'missed'

/** An exercise done for a number of sets. Fields named `_provisional` copy the exercise as it was when added. */
export interface SimpleItem {
  type: 'simple'
  /** The item's own id, since an exercise may occur twice in a workout (`both/training/logged.ts`). */
  itemId?: string
  exerciseId: string
  name_provisional: string
  url_provisional: Media['url']
  images_provisional: Media['images']
  /** Text once the trainer has typed it. */
  sets: number | string
  target: string
  notes?: string
  /** Seconds. */
  rest: string
  status: ItemStatus
  result?: ItemResult
}

/** Several exercises done one after the other for a number of rounds. */
export interface SupersetItem {
  type: 'superset'
  itemId?: string
  /** The item's own id, not that of an exercise. */
  exerciseId: string
  /** Text once the trainer has typed it. */
  rounds: number | string
  supersetExercises: SupersetMember[]
  status: ItemStatus
}

export interface SupersetMember {
  itemId?: string
  supersetExerciseId: string
  supersetName_provisional: string
  supersetUrl_provisional: Media['url']
  supersetImages_provisional: Media['images']
  supersetTarget: string
  /** Seconds. */
  supersetRest: string
  /** The exercise's rest before it joined the superset. Missing if the trainer has changed the rest since. */
  restAlone?: string
  supersetNotes?: string
  result?: ItemResult
}

export interface RestItem {
  type: 'rest'
  /** The item's own id, not that of an exercise. */
  exerciseId: string
  /** Seconds. */
  rest: string
  status: ItemStatus
}

/** A title above the items that follow. */
export interface BlockItem {
  type: 'block'
  blockId: string
  titleBlock: string
  status: 'pending'
}

/** The client's result: one entry per set, or per round of a superset. */
export interface ItemResult {
  sets: SetResult[]
}

/** Texts as typed, possibly empty. */
export interface SetResult {
  reps: string
  /** Kilograms. */
  weight: string
}
