import type { CalEvent } from '@/collections/calEvents'
import { router } from '@/imports/startup/client/router'
import { openWorkout } from '../training/shared/openWorkout'
import { traineeState } from './shared/state'

/** Opens the screen that fits the event, and hands the event to it. */
export function openEntry(event: CalEvent): Promise<unknown> {
  const { _id, completed } = event
  switch (event.type) {
    case 'workout':
      return openWorkout(event)
    case 'cardio':
      traineeState['cal-cardio-id'] = _id
      return router.push({ name: 'cardioView' })
    case 'bodyPhoto':
      traineeState['back-url-images'] = 'dashboardClient'
      traineeState['cal-images-id'] = _id
      return router.push({ name: completed ? 'viewPhotos' : 'newPhotos' })
    case 'bodyStats':
      traineeState['cal-metrics-id'] = _id
      return router.push({ name: completed ? 'metrics' : 'newStats' })
    case 'liveSession':
      traineeState.calEventLiveSession = event.payload
      traineeState['cal-cardio-id'] = _id
      return router.push({ name: 'liveSessionViewClient' })
    case 'registerActivity':
      return router.push({ name: 'viewCustomEventClient', params: { calEventId: _id } })
  }
}

/** Back on the agenda no event is open: a check that is added next must not complete the one that was looked at. */
export function forgetEntry(): void {
  const keys = ['cal-workout-id', 'cal-cardio-id', 'cal-images-id', 'cal-metrics-id'] as const
  for (const key of keys) traineeState[key] = ''
  traineeState.calEventIdForWorkoutView = undefined
  traineeState.bookingLiveSession = false
}
