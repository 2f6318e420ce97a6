import { ownTimeZone } from '@/both/agenda/times'
import { busyCall } from '@/client/platform/connection/calls'
import { confirmRemoval } from '@/client/platform/dialogs/removal'
import type { EvolutionEntry } from '@/collections/evolution'

/** Each function asks for confirmation, and reports when the removal is done. */

export const removeCheck = (clientId: string, { id, date }: EvolutionEntry) =>
  confirmRemoval(() => busyCall('removeCheckForClient', clientId, date, ownTimeZone(), id), {
    warning: 'No podrás recuperar está revisión y sus datos una vez eliminados',
    done: 'La revisión se ha eliminado correctamente',
  })

export const removePhotos = (clientId: string, { id, date }: EvolutionEntry) =>
  confirmRemoval(() => busyCall('removePhotosForClient', clientId, date, id), {
    warning: 'No podrás recuperar estás fotos una vez eliminadas',
    title: '¡Eliminadas!',
    done: 'Las fotos se han eliminado correctamente',
  })

export const removeMetric = (clientId: string, metricId: string) =>
  confirmRemoval(() => busyCall('removeMetricForClient', clientId, metricId), {
    warning: 'No podrás recuperar está métrica y sus datos una vez eliminados',
    done: 'La métrica se ha eliminado correctamente',
  })
