import { useRoute, useRouter } from 'vue-router'
import { ask } from '@/client/platform/connection/calls'
import { randomId } from '@/client/platform/randomId'
import { declareState, persistent } from '@/client/platform/state'
import { type Errand, useErrand } from '../errand'

/** The way to the payment service's form and back. `state` tells our own return from a link that somebody has sent. */

const kept = declareState({ 'payments-connection': persistent<string>() })

export function useWayToService() {
  return useErrand(() => {
    // One that is still out may come back in another tab.
    const state = (kept['payments-connection'] ??= randomId())
    return ask('startAccountConnection', state, location.origin + location.pathname)
  }, ({ url }) => location.assign(url))
}

/** A code is good for one try, so it leaves the address at once. */
export function useReturnFromService(): Errand {
  const { path, query: { code, state } } = useRoute()
  const errand = useErrand((given: string) => ask('expressAccountConnection', given))
  if (typeof code !== 'string') return errand

  void useRouter().replace(path)
  if (state && state === kept['payments-connection']) {
    kept['payments-connection'] = undefined
    void errand.run(code)
  }
  return errand
}
