import type { RouteLocationRaw } from 'vue-router'
import { router } from '@/imports/startup/client/router'

/** One step back; whoever came straight to this page goes to the start instead of leaving Korvana. */
export function goBack(): void {
  if (router.options.history.state.back) router.back()
  else void router.push('/')
}

/** What has been saved is saved, also where the next screen cannot be fetched: the router tells that by itself. */
export const leaveFor = (screen: RouteLocationRaw): Promise<unknown> => router.push(screen).catch(() => {})

/** To the screen that led here, or to it in place of this one: either way Back then leads on, not to the same again. */
export async function backTo(screen: RouteLocationRaw): Promise<void> {
  if (router.options.history.state.back === router.resolve(screen).fullPath) router.back()
  else await router.replace(screen)
}
