import { z } from 'zod'
import type { Content } from '@/both/library'
import type { CardioGoal } from '@/collections/calEvents'
import type {
  BlockItem, ItemResult, RestItem, SetResult, SimpleItem, SupersetItem, SupersetMember, Workout, WorkoutCopy,
} from '@/collections/workouts'
import { description, flag, id, instant, itemName, shapeOf, text, videoUrl } from '@/server/platform/arguments'

/** Workouts as trainers write them. Only known fields are stored. */

/** Numbers of sets and rounds, and seconds of rest. They are texts once a trainer has typed them. */
const amount = z.union([z.number(), text(20)])
const seconds = text(20)
/** The id of an exercise, sometimes followed by a number. */
const itemId = text(80).optional()

export const media = {
  url: z.union([videoUrl, z.literal(false)]),
  images: z.union([z.array(id).max(20), z.literal(false)]),
}
const status = z.enum(['pending', 'completed', 'missed'])
const set = shapeOf<SetResult>()({ reps: text(100), weight: text(100) })
const result = shapeOf<ItemResult>()({ sets: z.array(set).max(1000) }).optional()

const workoutItem = z.discriminatedUnion('type', [
  shapeOf<SimpleItem>()({
    type: z.literal('simple'),
    itemId,
    exerciseId: id,
    name_provisional: itemName,
    url_provisional: media.url,
    images_provisional: media.images,
    sets: amount,
    target: text(),
    notes: text().optional(),
    rest: seconds,
    status,
    result,
  }),
  shapeOf<SupersetItem>()({
    type: z.literal('superset'),
    itemId,
    exerciseId: id,
    rounds: amount,
    supersetExercises: z.array(shapeOf<SupersetMember>()({
      itemId,
      supersetExerciseId: id,
      supersetName_provisional: itemName,
      supersetUrl_provisional: media.url,
      supersetImages_provisional: media.images,
      supersetTarget: text(),
      supersetRest: seconds,
      restAlone: seconds.optional(),
      supersetNotes: text().optional(),
      result,
    })).max(100),
    status,
  }),
  shapeOf<RestItem>()({ type: z.literal('rest'), exerciseId: id, rest: seconds, status }),
  shapeOf<BlockItem>()({ type: z.literal('block'), blockId: id, titleBlock: text(500), status: z.literal('pending') }),
])

export const workoutItems = z.array(workoutItem).max(500)

const written = { name: itemName, description, exercises: workoutItems }
export const workout = shapeOf<Content<Workout>>()(written)

/** A workout inside a task. It may still contain the fields of the library's workout from which it was copied. */
export const workoutCopy = shapeOf<WorkoutCopy>()({
  ...written,
  _id: id.optional(),
  owner: id.optional(),
  ownerName: itemName.optional(),
  team: id.optional(),
  public: flag.optional(),
  removed: flag.optional(),
  createdAt: instant.optional(),
  updatedAt: instant.optional(),
})

export const cardioGoal = shapeOf<CardioGoal>()({
  activity: z.enum([
    'Running', 'Walking', 'Cycling', 'Elliptical', 'Rower', 'Swimming', 'Stairclimber', 'Series', 'General', 'Otro',
  ]),
  cardioText: text(),
}).shape
