import { useRoute, useRouter } from 'vue-router'
import { ask } from '@/client/platform/connection/calls'
import { randomId } from '@/client/platform/randomId'
import { declareState, persistent } from '@/client/platform/state'
import { type ServiceRequest, useServiceRequest } from '../serviceRequest'

/** The redirect to the payment service and back. The random `state` tells a real return from a forged link (CSRF). */

const kept = declareState({ 'payments-connection': persistent<string>() })

export function useConnectRedirect() {
  return useServiceRequest(() => {
    // Reused, because the return from an earlier attempt may still follow in another tab.
    const state = (kept['payments-connection'] ??= randomId())
    return ask('startAccountConnection', state, location.origin + location.pathname)
  }, ({ url }) => location.assign(url))
}

/** Connects the account after the return from the service. A code works once, so it is removed from the address. */
export function useReturnFromService(): ServiceRequest {
  const { path, query: { code, state } } = useRoute()
  const request = useServiceRequest((given: string) => ask('expressAccountConnection', given))
  if (typeof code !== 'string') return request

  void useRouter().replace(path)
  if (state && state === kept['payments-connection']) {
    kept['payments-connection'] = undefined
    void request.run(code)
  }
  return request
}
