import { computed, ref, watch } from 'vue'
import { online } from '../connection/online'

const pending = ref(0)

/** True while the page is blocked by `AppBusy`. */
export const isBusy = computed(() => pending.value > 0)

/**
 * Blocks the page until the call is answered: `await busy(call('archiveClient', id))`. Without a connection nobody
 * knows how long that takes, so the page is not blocked, and not blocked again when the connection is back.
 */
export async function busy<Answer>(call: Promise<Answer>): Promise<Answer> {
  if (!online.value) return call
  pending.value++
  let isCounted = true
  function free(): void {
    if (isCounted) pending.value--
    isCounted = false
  }
  const stop = watch(online, free, { flush: 'sync' })
  try {
    return await call
  } finally {
    stop()
    free()
  }
}
