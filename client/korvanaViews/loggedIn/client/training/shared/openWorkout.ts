import dayjs from 'dayjs'
import type { EventRow } from '@/both/planning/rows'
import { online } from '@/client/platform/connection/online'
import { choose } from '@/client/platform/dialogs/alerts'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import { prepareScreen, router } from '@/imports/startup/client/router'
import { type RouteName } from '@/imports/startup/client/routes'
import { traineeState } from '../../planning/shared/state'
import { isInOtherTab, placeLeft } from './place'
import { dropWorkingCopy, startOf } from './workingCopy'

/** From the agenda: a completed workout shows its summary, any other opens to be done. */
export async function openWorkout({ _id, completed }: EventRow): Promise<void> {
  traineeState['cal-workout-id'] = _id
  if (completed) return showSummary(_id)
  const start = startOf(_id)
  if (!start) dropWorkingCopy(_id)

  traineeState.calEventIdForWorkoutView = undefined
  const failure = await router.push({ name: 'workoutView' })
  if (failure || !start) return

  const answer = await choose({
    icon: 'info',
    title: 'Entrenamiento pendiente de completar',
    text: `Fecha de inicio: ${dayjs(start).format('dddd D [de] MMMM [a las] HH:mm')}`,
    confirmText: 'Continuar',
    denyText: 'Comenzar de nuevo',
  })
  if (answer === 'deny') dropWorkingCopy(_id)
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
