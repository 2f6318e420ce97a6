import { computed, ref, watch } from 'vue'
import { online } from '../connection/online'

const pending = ref(0)

/** Whether the page is blocked; `AppBusy` shows it. */
export const isBusy = computed(() => pending.value > 0)

/**
 * Blocks the page until the call is answered: `await busy(call('archiveClient', id))`. Offline nobody knows how long
 * that is, so the page is free, and stays so.
 */
export async function busy<Answer>(call: Promise<Answer>): Promise<Answer> {
  if (!online.value) return call
  pending.value++
  let isHeld = true
  function free(): void {
    if (isHeld) pending.value--
    isHeld = false
  }
  const stop = watch(online, free, { flush: 'sync' })
  try {
    return await call
  } finally {
    stop()
    free()
  }
}
