import { watch } from 'vue'
import { toast } from '@/client/platform/dialogs/toasts'
import { online } from '@/client/platform/line/online'

/** Waits for a result on its way to the server. Where there is no line it says so, also when that shows only later. */
export async function untilStored<Answer>(saving: Promise<Answer>): Promise<Answer> {
  const stop = watch(online, (isOnline) => {
    if (!isOnline) toast('Sin conexión. No cierres la app: tu resultado se guardará en cuanto vuelva.')
  }, { immediate: true })
  try {
    return await saving
  } finally {
    stop()
  }
}
