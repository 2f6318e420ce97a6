import { router } from '@/imports/startup/client/router'

/** One step back; whoever came straight to this page goes to the start instead of leaving Korvana. */
export function goBack(): void {
  if (router.options.history.state.back) router.back()
  else void router.push('/')
}
