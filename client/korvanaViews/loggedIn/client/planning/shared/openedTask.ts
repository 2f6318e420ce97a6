import { router } from '@/imports/startup/client/router'

/**
 * The task for which the agenda has opened this screen. The history keeps it with this one visit: it outlasts a reload,
 * as when a phone takes the page's memory for its camera, and what is entered on another visit completes nothing.
 */
export function openedTask(key: 'cal-cardio-id' | 'cal-metrics-id' | 'cal-images-id'): string | undefined {
  const { [key]: task } = router.options.history.state
  return typeof task === 'string' ? task : undefined
}
