import { computed, onScopeDispose, type Ref, ref, shallowReactive, watch } from 'vue'
import { entriesOnPage } from '@/both/payments/books'
import { CallError } from '@/client/platform/connection/serverConnection'
import { reasonOf } from '@/client/platform/reason'
import { account, isSetUp } from './account'

/** A request to the payment service, which may be slow or down. Only the part of the screen that made it waits. */
export interface ServiceRequest {
  isWaiting: boolean
  /** The reason why the last request failed. */
  failure: string
  retry(): unknown
}

/** Returns a repeatable request. Only its latest run counts, and none once the screen was left, as by a sign-out. */
export function useServiceRequest<Args extends unknown[], Answer>(
  ask: (...args: Args) => Promise<Answer>,
  take?: (answer: Answer) => unknown,
): ServiceRequest & { run(...args: Args): Promise<void> } {
  const request = shallowReactive({ isWaiting: false, failure: '', retry() {}, run })
  let latest = 0
  onScopeDispose(() => latest++)

  async function run(...args: Args): Promise<void> {
    const own = ++latest
    Object.assign(request, { isWaiting: true, failure: '', retry: () => run(...args) })
    try {
      const answer = await ask(...args)
      if (own === latest) take?.(answer)
    } catch (error) {
      if (!(error instanceof CallError)) console.error(error)
      if (own === latest) request.failure = reasonOf(error)
    } finally {
      if (own === latest) request.isWaiting = false
    }
  }

  return request
}

/** Runs `work` at once if there is an account, and when one is connected. Ignores other changes of the trainer. */
export function whenConnected(work: () => unknown): void {
  watch(account, (id) => id && isSetUp && work(), { immediate: true })
}

/** Requests something about the account when the screen opens. */
export function useAccountData<Answer>(ask: () => Promise<Answer>, take: (answer: Answer) => unknown): ServiceRequest {
  const request = useServiceRequest(ask, take)
  whenConnected(request.run)
  return request
}

/** Loads a list page by page. `older` loads the next page, and is undefined if there are no more. */
export function usePagedList<Row extends { id: string }>(
  ask: (last?: string) => Promise<{ data: Row[] }>, rows: Ref<Row[] | undefined>,
) {
  const hasMore = ref(false)
  const request = useServiceRequest(async (last?: string) => ({ last, ...(await ask(last)) }), ({ last, data }) => {
    rows.value = last ? [...rows.value ?? [], ...data] : data
    hasMore.value = data.length === entriesOnPage
  })
  whenConnected(() => request.run())
  return { request, older: computed(() => (hasMore.value ? () => request.run(rows.value?.at(-1)?.id) : undefined)) }
}
