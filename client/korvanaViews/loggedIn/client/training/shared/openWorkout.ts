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
 * From the agenda: a completed workout shows its summary, any other opens to be done. What was logged of it here and
 * not saved is put together with what is stored, unless the client wants none of it.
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

/** Another device has been quicker to end it, or a correction was broken off. */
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

/** An app that is opened anew goes on where its last page was ended in the middle of a workout. */
export async function returnToWorkout(): Promise<void> {
  const left = placeLeft()
  if (left && left.doing !== 'reading' && !await isInOtherTab()) await router.push({ name: 'workoutView' })
}

export function showSummary(eventId: string): Promise<void> {
  traineeState.calEventIdForWorkoutView = eventId
  return openDialog('workoutViewForClientsModal')
}

/** What a client opens in the gym, where the connection is worst. */
const gymScreens: RouteName[] =
  ['workoutView', 'dashboardClient', 'cardioView', 'liveSessionViewClient', 'newCustomEventClient']

/** Fetches the screens that training takes, while there is a connection. */
export function prepareTraining(): void {
  if (!online.value) return
  for (const name of gymScreens) prepareScreen(router.resolve({ name }).meta)
}
