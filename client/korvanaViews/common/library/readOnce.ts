import { effectScope, type Ref, watch } from 'vue'
import { busy } from '@/client/platform/dialogs/busy'

/** Reads the cache as soon as a subscription has filled it. The page is blocked meanwhile. */
export async function readOnce<Found>(
  open: () => { ready: Readonly<Ref<boolean>> },
  read: () => Found,
): Promise<Found> {
  const scope = effectScope(true)
  try {
    await busy(new Promise<void>((done) => scope.run(() => {
      watch(open().ready, (isReady) => isReady && done(), { immediate: true })
    })))
    return read()
  } finally {
    scope.stop()
  }
}
