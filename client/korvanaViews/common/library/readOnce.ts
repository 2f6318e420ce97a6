import { effectScope, type Ref, ref, watch } from 'vue'
import { isCutOff } from '@/client/platform/connection/online'
import { busy } from '@/client/platform/dialogs/busy'
import { toast } from '@/client/platform/dialogs/toasts'

type Open = () => { ready: Readonly<Ref<boolean>> }

/** Reads the cache once a subscription has filled it, or `isGivenUp` is true. Meanwhile the page is blocked. */
export async function readOnce<Found>(open: Open, read: () => Found, isGivenUp = ref(false)): Promise<Found> {
  const scope = effectScope(true)
  try {
    await busy(new Promise<void>((done) => scope.run(() => {
      const { ready } = open()
      watch(() => ready.value || isGivenUp.value, (isOver) => isOver && done(), { immediate: true })
    })))
    return read()
  } finally {
    scope.stop()
  }
}

/**
 * Like `readOnce`, for an item that somebody opens. If there is none, a message says why. It gives up without a
 * connection: otherwise the item would open over something else once the connection is back.
 */
export async function readToOpen<Found>(open: Open, read: () => Found, gone: string): Promise<Found | undefined> {
  const found = await readOnce(open, read, isCutOff)
  if (found) return found
  const reason = isCutOff.value ? 'Sin conexión. Podrás abrirlo en cuanto vuelva.' : gone
  toast(reason, { kind: 'error', position: 'bottom-left' })
  return undefined
}
