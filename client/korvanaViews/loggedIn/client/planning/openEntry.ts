import { type EventRow, sessionOf } from '@/both/planning/rows'
import { router } from '@/imports/startup/client/router'
import { openWorkout } from '../training/shared/openWorkout'
import { traineeState } from './shared/state'

/** Opens the screen for an event, and passes the event to it. */
export function openEntry(event: EventRow): Promise<unknown> {
  const { _id, completed } = event
  switch (event.type) {
    case 'workout':
      return openWorkout(event)
    case 'cardio':
      return router.push({ name: 'cardioView', state: { 'cal-cardio-id': _id } })
    case 'bodyPhoto':
      traineeState['back-url-images'] = 'dashboardClient'
      return router.push(completed ? { name: 'viewPhotos' } : { name: 'newPhotos', state: { 'cal-images-id': _id } })
    case 'bodyStats':
      return router.push(completed ? { name: 'metrics' } : { name: 'newStats', state: { 'cal-metrics-id': _id } })
    case 'liveSession':
      return router.push({ name: 'liveSessionViewClient', state: { calEventLiveSession: sessionOf(event)?._id } })
    case 'registerActivity':
      return router.push({ name: 'viewCustomEventClient', params: { calEventId: _id } })
  }
}

/** Forgets the last opened event, once the client is back in the agenda. */
export function forgetEntry(): void {
  traineeState['cal-workout-id'] = ''
  traineeState.calEventIdForWorkoutView = undefined
}
