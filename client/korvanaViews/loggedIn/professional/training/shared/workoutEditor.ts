import type { EventRow } from '@/both/planning/rows'
import { plannedDay } from '@/client/korvanaViews/common/calendar/days'
import { wholeEvent } from '@/client/korvanaViews/common/calendar/wholeEvent'
import { CalEvents } from '@/client/platform/collections'
import { busyCall } from '@/client/platform/connection/calls'
import { alertTimed, confirm } from '@/client/platform/dialogs/alerts'
import type { WorkoutEvent } from '@/collections/calEvents'
import type { WorkoutCopy } from '@/collections/workouts'
import { formatTextMonth2 } from '@/imports/startup/client/helpers/template/date-time'
import { edit, type EditorOptions } from '../editor/editing'
import { laterNamesakes } from '../editor/namesakes'
import { ofLibrary, type Written } from '../editor/workoutDraft'
import { wholeWorkout } from './wholeWorkout'

/** Functions that open the workout editor, and resolve when it has closed. The page must contain `viewWorkoutModal`. */

/** Opens the editor with a workout of the library, or empty if there is no id. */
async function editFrom<Outcome>(
  id: string | undefined, options: EditorOptions<Outcome>,
): Promise<Outcome | undefined> {
  const source = id ? await wholeWorkout(id) : undefined
  return id && !source ? undefined : edit({ ...options, source })
}

/** Edits one of the trainer's own workouts, or creates a new one if there is no id. */
export const editLibraryWorkout = (id?: string): Promise<void> =>
  editFrom(id, { ...ofLibrary(id), isForLibrary: true, save: (written) => saveInLibrary(written) })

/** Creates or updates a workout of the library. `madeId` is its id if an earlier save has already created it. */
export async function saveInLibrary({ workout, send }: Written, madeId?: string): Promise<void> {
  let id: string | undefined
  await send<unknown>((_, { stored, version }) => {
    id = stored?._id ?? madeId
    return id ? busyCall('updateWorkout', workout, id, version) : busyCall('addWorkoutPrivate', workout)
  })
  void alertTimed(id
    ? { title: '¡Actualizado!', text: 'Workout actualizado con éxito' }
    : { title: '¡Nuevo workout!', text: 'Workout creado con éxito' })
}

/** Opens the editor for a workout on a client's day. `plan` saves it there. */
export const writeEventWorkout = <Planned>(
  place: string, from: string | undefined, plan: (written: Written) => Promise<Planned>,
): Promise<Planned | undefined> => editFrom(from, { of: placed(place, from), save: plan })

const placed = (place: string, from = 'nothing') => `workout for ${place} from ${from}`

/** Edits the workout of a pending event. If the trainer agrees, it also replaces later ones with the same name. */
export const editEventWorkout = (event: WorkoutEvent): Promise<{ wasAsked: boolean } | undefined> => {
  const { type, clientId, date } = event
  return edit({
    of: `workout of event ${event._id}`,
    source: event.workout,
    record: () => wholeEvent(event._id, type),
    async save({ workout, send }) {
      const current = CalEvents.get(event._id)
      // No question if the event was completed meanwhile, because the server then refuses the change.
      const later = current && !current.completed ? laterNamesakes(current, CalEvents.find()) : []
      const isCarried = current && later.length && await carriesOver(current, later.length)
      const carried = isCarried ? later.map(({ _id }) => _id) : []
      await send<unknown>((_, { stored, version }) => (stored
        ? busyCall('updateEventToClient', { workout }, event._id, carried, version)
        : busyCall('addEventToClient', { type, clientId, date, title: workout.name, workout })))
      const text = carried.length ? 'Workouts acualizados con exito' : 'Workout acualizado con exito'
      void alertTimed({ title: '¡Genial!', text })
      return { wasAsked: later.length > 0 }
    },
  })
}

const carriesOver = ({ title, date }: EventRow, count: number) =>
  confirm({
    icon: 'info',
    title: 'Editar workout periódico',
    text: `Se han encontrado ${count} workouts con el nombre "${title}" posteriores al `
      + `${formatTextMonth2(plannedDay(date))} para este cliente.`,
    cancelText: 'Solo este workout',
    confirmText: `Este workout y posteriores (${count + 1})`,
  })

interface TaskWorkout {
  workout: WorkoutCopy
  /** True if the trainer has saved it in the library, too. An edited task then stays as it is, and this is added. */
  isNewInLibrary: boolean
}

const forTask = {
  save: ({ workout, send }: Written, keptId?: string): Promise<TaskWorkout> => send(async () =>
    ({ workout: (keptId && await wholeWorkout(keptId)) || workout, isNewInLibrary: !!keptId })),
}

/** Both functions return the workout for a task of a program. The caller puts it into the program. */
export const writeTaskWorkout = (from?: string): Promise<TaskWorkout | undefined> =>
  editFrom(from, { ...forTask, of: placed('a program', from) })
export const editTaskWorkout = (task: string, source: WorkoutCopy): Promise<TaskWorkout | undefined> =>
  edit({ ...forTask, of: `workout of task ${task}`, source })
