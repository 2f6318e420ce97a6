import { z } from 'zod'
import { id, instant, text } from '@/server/platform/arguments'
import { cardioGoal, workoutCopy } from '@/server/training/shared/shapes'

/** Events and results as pages send them. Who planned an event and whether it is completed, the server says. */

const title = text(500)
const figure = text(100)
const effort = z.string().max(2).regex(/^([1-9]|10)?$/).nullish().transform((chosen) => chosen || undefined)
const time = z.object({ hours: figure, minutes: figure, seconds: figure })

const task = { clientId: id, title, date: instant }

export const newEvent = z.discriminatedUnion('type', [
  z.object({ ...task, type: z.literal('workout'), workout: workoutCopy }),
  z.object({ ...task, type: z.literal('cardio'), ...cardioGoal }),
  z.object({ ...task, type: z.enum(['bodyStats', 'bodyPhoto']) }),
  z.object({
    ...task,
    type: z.literal('registerActivity'),
    payload: z.object({
      details: text(), distance: figure, timeHour: figure, timeMinute: figure, timeSecond: figure, calories: figure,
      effort,
    }),
  }),
])

export const eventChange = z.object({
  date: instant,
  title,
  workout: workoutCopy,
  /** The new start of a live session. */
  payload: z.object({ date: instant }),
}).partial()

export const resultGeneral = z.object({ comments: text(), rpe: effort, time })

export const resultCardio = z.object({
  target: z.object({ distance: figure.optional(), calories: figure, time }),
  comments: text(),
  rpe: effort,
})
