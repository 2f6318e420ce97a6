import { alertTimed, confirmWhile } from '@/client/platform/dialogs/alerts'
import { busyCall } from '@/client/platform/line/calls'
import type { Instant } from '@/collections/types'

/** Each of these asks first, and says when it is done. */

async function remove(warning: string, action: () => Promise<unknown>, title: string, text: string): Promise<void> {
  const question = { text: warning, confirmText: 'Si, eliminar', danger: true }
  if (await confirmWhile(question, action)) await alertTimed({ title, text })
}

export const removeCheck = (clientId: string, date: Instant) => remove(
  'No podrás recuperar está revisión y sus datos una vez eliminados',
  () => busyCall('removeCheckForClient', clientId, date),
  '¡Eliminado!',
  'La revisión se ha eliminado correctamente',
)

export const removePhotos = (clientId: string, date: Instant) => remove(
  'No podrás recuperar estás fotos una vez eliminadas',
  () => busyCall('removePhotosForClient', clientId, date),
  '¡Eliminadas!',
  'Las fotos se han eliminado correctamente',
)

export const removeMetric = (clientId: string, metricId: string) => remove(
  'No podrás recuperar está métrica y sus datos una vez eliminados',
  () => busyCall('removeMetricForClient', clientId, metricId),
  '¡Eliminado!',
  'La métrica se ha eliminado correctamente',
)
