import { router } from '@/imports/startup/client/router'

/** `calEventLiveSession` is a live session's id, `form-id` a questionnaire's, and the others are calendar events'. */
type Key = 'cal-cardio-id' | 'cal-metrics-id' | 'cal-images-id' | 'calEventLiveSession' | 'form-id'

/**
 * Returns the id of the task for which this screen was opened. It is stored in this visit's history entry. So it
 * survives a reload, as when a phone needs the page's memory for its camera, and input on another visit completes no
 * task.
 */
export function openedTask(key: Key): string | undefined {
  const { [key]: task } = router.options.history.state
  return typeof task === 'string' ? task : undefined
}
