import { router } from '@/imports/startup/client/router'

/** The last two are of a live session and of a questionnaire themselves, the others are of calendar events. */
type Key = 'cal-cardio-id' | 'cal-metrics-id' | 'cal-images-id' | 'calEventLiveSession' | 'form-id'

/**
 * The task for which this screen was opened. The history keeps it with this one visit: it outlasts a reload, as when a
 * phone takes the page's memory for its camera, and what is entered on another visit completes nothing.
 */
export function openedTask(key: Key): string | undefined {
  const { [key]: task } = router.options.history.state
  return typeof task === 'string' ? task : undefined
}
