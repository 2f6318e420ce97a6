import type { RouteLocationRaw } from 'vue-router'
import { router } from '@/imports/startup/client/router'

/** Goes one step back, or to the start if this page was opened directly: a step back would leave Korvana. */
export function goBack(): void {
  if (router.options.history.state.back) router.back()
  else void router.push('/')
}

/** Opens a screen after saving. The router reports if it does not load, which must not look like a failure to save. */
export const openAfterSaving = (screen: RouteLocationRaw): Promise<unknown> => router.push(screen).catch(() => {})

/**
 * Returns to a screen: goes back if it led here, or else puts it in place of this one. So the next step back does not
 * lead to the same screen again.
 */
export async function backTo(screen: RouteLocationRaw): Promise<void> {
  if (router.options.history.state.back === router.resolve(screen).fullPath) router.back()
  else await router.replace(screen)
}
