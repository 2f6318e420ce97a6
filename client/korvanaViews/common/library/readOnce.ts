import { effectScope, type Ref, ref, watch } from 'vue'
import { isCutOff } from '@/client/platform/connection/online'
import { busy } from '@/client/platform/dialogs/busy'
import { toast } from '@/client/platform/dialogs/toasts'

type Open = () => { ready: Readonly<Ref<boolean>> }

/** Reads the cache as soon as a subscription has filled it, or has been given up. The page is blocked meanwhile. */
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
 * The same for an item that somebody opens, or tells why there is none. Once the connection is back he has long gone
 * on: it would open over something else.
 */
export async function readToOpen<Found>(open: Open, read: () => Found, gone: string): Promise<Found | undefined> {
  const found = await readOnce(open, read, isCutOff)
  if (found) return found
  const reason = isCutOff.value ? 'Sin conexión. Podrás abrirlo en cuanto vuelva.' : gone
  toast(reason, { kind: 'error', position: 'bottom-left' })
  return undefined
}
