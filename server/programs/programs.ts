import { z } from 'zod'
import { type Content, usable } from '@/both/library'
import { mutations } from '@/both/programs/mutations'
import { programInList } from '@/both/programs/rows'
import type { Program, ProgramDay, ProgramTask, ProgramWeek } from '@/collections/programs'
import {
  count, description, flag, id, instant, itemName, opened, shapeOf, text, videoUrl,
} from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { trainerMutation } from '@/server/platform/mutations'
import { cardioGoal, workoutCopy } from '@/server/training/shared/shapes'

/** Programs as trainers write them, by weeks and days. Only known fields are stored. */

type Task<Type extends ProgramTask['type']> = Extract<ProgramTask, { type: Type }>

const task = { id, title: text(500) }
const programTask = z.discriminatedUnion('type', [
  shapeOf<Task<'workout'>>()({ ...task, type: z.literal('workout'), workout: workoutCopy }),
  shapeOf<Task<'bodyStats' | 'bodyPhoto'>>()({ ...task, type: z.enum(['bodyStats', 'bodyPhoto']) }),
  shapeOf<Task<'cardio'>>()({ ...task, type: z.literal('cardio'), ...cardioGoal }),
  shapeOf<Task<'liveSession'>>()({
    ...task,
    type: z.literal('liveSession'),
    session: shapeOf<Task<'liveSession'>['session']>()({
      title: text(500),
      details: description,
      duration: count,
      sessionType: z.enum(['online', 'face2face']),
      source: z.enum(['session', 'live']).optional(),
      joinURL: videoUrl,
      date: z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/),
      owner: id,
      removed: flag,
      createtAt: instant,
      updatedAt: instant,
    }),
  }),
])

const programDay = shapeOf<ProgramDay>()({ dayNumber: count, dayTasks: z.array(programTask).max(100) })
const programWeek = shapeOf<ProgramWeek>()({ weekNumber: count, weekDays: z.array(programDay).max(7) })
const program = shapeOf<Content<Program>>()({
  name: itemName,
  description,
  weeksCounter: count,
  program: shapeOf<Program['program']>()({ weeks: z.array(programWeek).max(520) }),
})

export const programMethods = {
  addProgramPrivate: trainerMutation([program], mutations.addProgramPrivate, { long: true }),
  updateProgram: trainerMutation([program.partial(), id, opened], mutations.updateProgram, { long: true }),
  duplicateProgramWorkout: trainerMutation([id], mutations.duplicateProgramWorkout),
  removeProgram: trainerMutation([id], mutations.removeProgram),
}

export const programPublications = {
  /** Programs without their weeks. */
  allPrograms: publication('trainer', [], ({ caller }) => [
    query('programs', usable(caller), programInList),
  ]),

  programById: publication('trainer', [id], ({ caller }, _id) => [query('programs', { ...usable(caller), _id })]),
}
