import dayjs from 'dayjs'
import type { EventRow } from '@/both/planning/rows'
import { online } from '@/client/platform/connection/online'
import { choose } from '@/client/platform/dialogs/alerts'
import { closeDialog, openDialog } from '@/client/platform/dialogs/dialogs'
import { prepareScreen, router } from '@/imports/startup/client/router'
import { type RouteName } from '@/imports/startup/client/routes'
import { traineeState } from '../../planning/shared/state'
import { isInOtherTab, placeLeft } from './place'
import { dropWorkingCopy, isUnsaved, startOf } from './workingCopy'

/**
 * Opens a workout from the agenda: a completed one shows its summary, any other opens to be done. Unsaved results on
 * this device are merged with the stored ones, unless the client discards them.
 */
export async function openWorkout({ _id, completed }: EventRow): Promise<void> {
  traineeState['cal-workout-id'] = _id
  const isBegun = isUnsaved(_id) || (!completed && !!startOf(_id))
  if (!isBegun) dropWorkingCopy(_id)
  if (completed) await showSummary(_id)
  else if (!await openToBeDone()) return
  if (!isBegun) return

  const answer = await choose({ icon: 'info', confirmText: 'Continuar', ...(completed ? unsaved : interrupted(_id)) })
  if (answer === 'deny') dropWorkingCopy(_id)
  else if (answer && completed) await editResults()
}

const interrupted = (eventId: string) => ({
  title: 'Entrenamiento pendiente de completar',
  text: `Fecha de inicio: ${dayjs(startOf(eventId)).format('dddd D [de] MMMM [a las] HH:mm')}`,
  denyText: 'Comenzar de nuevo',
})

/** The question if another device has completed the workout first, or if a correction was interrupted. */
const unsaved = {
  title: 'Resultados sin guardar',
  text: 'Este entrenamiento ya está completado, pero le falta lo que anotaste en este dispositivo.',
  denyText: 'Descartar',
}

async function openToBeDone(): Promise<boolean> {
  traineeState.calEventIdForWorkoutView = undefined
  return !await router.push({ name: 'workoutView' })
}

export async function editResults(): Promise<void> {
  await closeDialog('workoutViewForClientsModal')
  await openToBeDone()
}

/** Opens the last workout again, if the app's last page was closed in the middle of it. */
export async function returnToWorkout(): Promise<void> {
  const left = placeLeft()
  if (left && left.doing !== 'reading' && !await isInOtherTab()) await router.push({ name: 'workoutView' })
}

export function showSummary(eventId: string): Promise<void> {
  traineeState.calEventIdForWorkoutView = eventId
  return openDialog('workoutViewForClientsModal')
}

/** Screens that a client opens in the gym, where the connection is worst. */
const gymScreens: RouteName[] =
  ['workoutView', 'dashboardClient', 'cardioView', 'liveSessionViewClient', 'newCustomEventClient']

/** Loads the screens for training, while there is a connection. */
export function prepareTraining(): void {
  if (!online.value) return
  for (const name of gymScreens) prepareScreen(router.resolve({ name }).meta)
}
