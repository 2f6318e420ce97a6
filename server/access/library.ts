import { z } from 'zod'
import { count, flag, id, instant, text } from './arguments'

/** Workouts, programs and recorded classes as trainers write them: nothing but the known fields is taken. */

const name = text(500)
const description = text(20_000)
const videoUrl = text(2000)
/** Numbers of sets and rounds, and seconds of rest; texts once a trainer has typed them. */
const amount = z.union([z.number(), text(20)])
const seconds = text(20)

const media = { url: z.union([videoUrl, z.literal(false)]), images: z.union([z.array(id).max(20), z.literal(false)]) }
const status = z.enum(['pending', 'completed', 'missed'])
const result = z.object({ sets: z.array(z.object({ reps: text(100), weight: text(100) })).max(1000) }).optional()

const workoutItem = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('simple'),
    exerciseId: id,
    name_provisional: name,
    url_provisional: media.url,
    images_provisional: media.images,
    sets: amount,
    target: text(),
    notes: text().optional(),
    rest: seconds,
    status,
    result,
  }),
  z.object({
    type: z.literal('superset'),
    exerciseId: id,
    rounds: amount,
    supersetExercises: z.array(z.object({
      supersetExerciseId: id,
      supersetName_provisional: name,
      supersetUrl_provisional: media.url,
      supersetImages_provisional: media.images,
      supersetTarget: text(),
      supersetRest: seconds,
      supersetNotes: text().optional(),
      result,
    })).max(100),
    status,
  }),
  z.object({ type: z.literal('rest'), exerciseId: id, rest: seconds, status }),
  z.object({ type: z.literal('block'), blockId: id, titleBlock: text(500), status: z.literal('pending') }),
])

export const workout = z.object({ name, description, exercises: z.array(workoutItem).max(500) })

/** A workout inside a task may still say which one of the library it was. */
export const workoutCopy = workout.extend({
  _id: id.optional(),
  owner: id.optional(),
  ownerName: name.optional(),
  team: id.optional(),
  public: flag.optional(),
  removed: flag.optional(),
  createdAt: instant.optional(),
  updatedAt: instant.optional(),
})

export const cardioGoal = {
  activity: z.enum([
    'Running', 'Walking', 'Cycling', 'Elliptical', 'Rower', 'Swimming', 'Stairclimber', 'Series', 'General', 'Otro',
  ]),
  cardioText: text(),
}

const task = { id, title: text(500) }
const programTask = z.discriminatedUnion('type', [
  z.object({ ...task, type: z.literal('workout'), workout: workoutCopy }),
  z.object({ ...task, type: z.enum(['bodyStats', 'bodyPhoto']) }),
  z.object({ ...task, type: z.literal('cardio'), ...cardioGoal }),
  z.object({
    ...task,
    type: z.literal('liveSession'),
    session: z.object({
      title: text(500),
      details: description,
      duration: z.number(),
      sessionType: z.enum(['online', 'face2face']),
      source: z.enum(['session', 'live']).optional(),
      joinURL: videoUrl,
      date: z.string().regex(/^\d{2}:\d{2}$/),
      owner: id,
      removed: flag,
      createtAt: instant,
      updatedAt: instant,
    }),
  }),
])

const programDay = z.object({ dayNumber: count, dayTasks: z.array(programTask).max(100) })
const programWeek = z.object({ weekNumber: count, weekDays: z.array(programDay).max(7) })
export const program = z.object({
  name,
  description,
  weeksCounter: count,
  program: z.object({ weeks: z.array(programWeek).max(520) }),
})

export const videoSession = z.object({
  name,
  url: videoUrl,
  description,
  tags: z.array(text(200)).max(200),
  visibility: z.union([z.literal(-1), z.array(text(200)).max(200)]),
})
