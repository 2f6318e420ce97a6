import { z } from 'zod'
import type {
  CalEvent, FreeActivityPayload, ResultCardio, ResultGeneral, ResultTime,
} from '@/collections/calEvents'
import { id, instant, shapeOf, text } from '@/server/platform/arguments'
import { cardioGoal, workoutCopy } from '@/server/training/shared/shapes'

/** Events and results as pages send them. The server itself adds who has planned an event, and if it is completed. */

const title = text(500)
const figure = text(100)
const effort = z.string().max(2).regex(/^([1-9]|10)?$/).nullish().transform((chosen) => chosen || undefined)
const time = shapeOf<ResultTime>()({ hours: figure, minutes: figure, seconds: figure })

/** Fields that the server or a result adds to an event. */
type Added =
  | '_id' | 'professionalId' | 'completed' | 'removed' | 'createdAt' | 'updatedAt' | 'version' | 'programOrigin'
  | 'text' | 'commented' | 'resultCardio'

type Written<Type extends CalEvent['type']> = Omit<Extract<CalEvent, { type: Type }>, Added>

const task = { clientId: id, title, date: instant }

export const newEvent = z.discriminatedUnion('type', [
  shapeOf<Written<'workout'>>()({ ...task, type: z.literal('workout'), workout: workoutCopy }),
  shapeOf<Written<'cardio'>>()({ ...task, type: z.literal('cardio'), ...cardioGoal }),
  shapeOf<Written<'bodyStats' | 'bodyPhoto'>>()({ ...task, type: z.enum(['bodyStats', 'bodyPhoto']) }),
  shapeOf<Written<'registerActivity'>>()({
    ...task,
    type: z.literal('registerActivity'),
    payload: shapeOf<FreeActivityPayload>()({
      details: text(), distance: figure, timeHour: figure, timeMinute: figure, timeSecond: figure, calories: figure,
      effort,
    }),
  }),
])

export const eventChange = shapeOf<Omit<Written<'workout'>, 'clientId' | 'type'>>()({
  date: instant,
  title,
  workout: workoutCopy,
}).extend({
  /** The new start of a live session. */
  payload: z.object({ date: instant }),
}).partial()

export const resultGeneral = shapeOf<Omit<ResultGeneral, 'compliance'>>()({ comments: text(), rpe: effort, time })

export const resultCardio = shapeOf<ResultCardio>()({
  target: shapeOf<ResultCardio['target']>()({ distance: figure.optional(), calories: figure, time }),
  comments: text(),
  rpe: effort,
})
