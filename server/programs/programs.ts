import { z } from 'zod'
import { bodies } from '@/both/programs/bodies'
import { count, description, flag, id, instant, itemName, text, videoUrl } from '@/server/platform/arguments'
import { forTrainers } from '@/server/platform/bodies'
import { cardioGoal, workoutCopy } from '@/server/training/shared/shapes'

/** Programs of weeks and days, as trainers write them: nothing but the known fields is taken. */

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
const program = z.object({
  name: itemName,
  description,
  weeksCounter: count,
  program: z.object({ weeks: z.array(programWeek).max(520) }),
})

export const programMethods = {
  addProgramPrivate: forTrainers([program], bodies.addProgramPrivate),
  updateProgram: forTrainers([program.partial(), id], bodies.updateProgram),
  duplicateProgramWorkout: forTrainers([id], bodies.duplicateProgramWorkout),
  removeProgram: forTrainers([id], bodies.removeProgram),
}
