import { dayOf, ownTimeZone, startOf } from '@/both/agenda/times'
import { tellUnmailed } from '@/client/korvanaViews/common/people/unmailed'
import { type CardioDraft, cardioTaskOf } from '@/client/korvanaViews/common/tasks/cardio'
import { type Checks, tickedOf } from '@/client/korvanaViews/common/tasks/checks'
import { oneCallEach } from '@/client/korvanaViews/common/tasks/oneCallEach'
import { furtherDates, type Repetition, repetitionsOf } from '@/client/korvanaViews/common/tasks/repetition'
import { outlineOf, type SessionDraft } from '@/client/korvanaViews/common/tasks/session'
import { wholeWorkout } from '@/client/korvanaViews/loggedIn/professional/training/shared/wholeWorkout'
import { writeEventWorkout } from '@/client/korvanaViews/loggedIn/professional/training/shared/workoutEditor'
import { Programs } from '@/client/platform/collections'
import { busyCall } from '@/client/platform/connection/calls'
import { confirm } from '@/client/platform/dialogs/alerts'
import type { WorkoutCopy } from '@/collections/workouts'
import { formatDate3 } from '@/imports/startup/client/helpers/template/date-time'

/** The calls that each section of the form for a new task makes. They throw if the server refuses. */

export interface PlanContext {
  clientId: string
  /** "YYYY-MM-DD". */
  day: string
  repetition: Repetition
  /** The `send` of the draft that is being saved. */
  send<Answer>(act: () => Promise<Answer>): Promise<Answer>
}

/** The success message. Undefined if nothing was planned. */
export type SuccessMessage = { title: string; text: string } | undefined

const placeOf = ({ clientId, day }: PlanContext) => ({ clientId, date: dayOf(day) })
const furtherDays = ({ day, repetition }: PlanContext): string[] => furtherDates(repetition, dayOf(day))

async function planWorkout(occasion: PlanContext, workout: WorkoutCopy): Promise<SuccessMessage> {
  const further = furtherDays(occasion)
  const event = { ...placeOf(occasion), type: 'workout', title: workout.name, workout } as const
  await occasion.send(() => busyCall('addEventToClient', event, further))
  return further.length
    ? { title: '¡Genial!', text: 'Workouts programados con éxito' }
    : { title: '¡Nuevo workout programado!', text: 'Workout programado con éxito' }
}

export async function planLibraryWorkout(occasion: PlanContext, workoutId?: string): Promise<SuccessMessage> {
  const workout = workoutId && await wholeWorkout(workoutId)
  return workout ? planWorkout(occasion, workout) : undefined
}

/** Opens the workout editor, and plans the result. With `from`, it starts with that workout of the library. */
export const planWrittenWorkout = (occasion: PlanContext, from?: string): Promise<SuccessMessage> =>
  writeEventWorkout(`${occasion.clientId} on ${occasion.day}`, from, ({ workout, send }) =>
    planWorkout({ ...occasion, send }, workout))

export async function planCardio(occasion: PlanContext, cardio: CardioDraft): Promise<SuccessMessage> {
  const task = cardioTaskOf(cardio)
  const activity = task.activity === 'General' ? 'Otro' : task.activity
  const event = { ...placeOf(occasion), ...task, type: 'cardio', activity } as const
  await occasion.send(() => busyCall('addEventToClient', event, furtherDays(occasion)))
  return { title: '¡Nuevo cardio programado!', text: 'Cardio programado con éxito' }
}

/** Plans the ticked checks. If only one of them succeeds, it is unticked, so that a retry does not plan it twice. */
export async function planChecks(occasion: PlanContext, ticked: Checks): Promise<SuccessMessage> {
  const left = { ...ticked }
  try {
    await occasion.send(() => oneCallEach(tickedOf(ticked), async (check) => {
      await busyCall('addEventToClient', { ...placeOf(occasion), ...check }, furtherDays(occasion))
      left[check.type] = false
    }))
  } catch (error) {
    Object.assign(ticked, left)
    throw error
  }
  return { title: '¡Nueva tarea programada!', text: 'Tarea programada con éxito' }
}

/** Plans a session for this client only, which nobody else can book. */
export async function planSession(occasion: PlanContext, session: SessionDraft): Promise<SuccessMessage> {
  const { clientId, day, repetition, send } = occasion
  const { title, details, duration, joinURL, sessionType, source } = outlineOf(session)
  await send(() => busyCall(
    'createMeeting', 'public', dayOf(day), title, details, startOf(day, session.time), duration, ownTimeZone(),
    [clientId], joinURL, sessionType, source, false, 0, repetitionsOf({ date: day, time: session.time }, repetition),
  ))
  tellUnmailed([clientId])
  return { title: '¡Nueva sesión programada!', text: 'Sesión programada con éxito' }
}

export async function planProgram({ clientId, day, send }: PlanContext, programId?: string): Promise<SuccessMessage> {
  const program = Programs.get(programId)
  const isMeant = program && await confirm({
    icon: 'info',
    text: `Vas a asignar el programa "${program.name}" (${program.weeksCounter} semanas), `
      + `comenzando el ${formatDate3(day)}`,
    cancelText: 'No, atras',
    confirmText: 'Si, planificar',
  })
  if (!isMeant) return undefined
  await send(() => busyCall('assignProgram', program._id, clientId, day, ownTimeZone()))
  tellUnmailed([clientId])
  return { title: '¡Genial!', text: 'Programa asignado con éxito' }
}
