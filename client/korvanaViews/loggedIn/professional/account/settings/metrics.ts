import { computed } from 'vue'
import { mostMetrics } from '@/both/evolution/metrics'
import { useTrainer } from '@/client/korvanaViews/common/people/trainerContext'
import { hasRole } from '@/client/platform/accounts/accounts'
import { call, callForAnswer } from '@/client/platform/connection/calls'
import { alertMessage, alertTimed, confirmWhile } from '@/client/platform/dialogs/alerts'
import { confirmRemoval } from '@/client/platform/dialogs/removal'
import type { CustomMetric } from '@/collections/evolution'

/** The metrics that every new client of the team starts with. Only the team's owner can change them. */

export const professionalMetrics = computed(() => useTrainer().manager.value?.customMetrics ?? [])

export const aboutMetrics = 'Estas metricas se incluyen para todos los clientes nuevos que se registren, y además '
  + 'puedes añadir métricas a un cliente particular en su sección de evolución.'
export const noMetrics = 'No tienes metricas pesonalizadas para tus clientes'
export const ownersOnly = 'Sólo el gerente puede editar estas métricas.'

export async function deleteMetric({ id }: CustomMetric): Promise<void> {
  await confirmRemoval(() => call('deleteCustomMetricForProfessional', id), {
    warning: 'No se incluirá esta métrica en los nuevos clientes que entren',
    title: '¡Eliminada!',
    done: 'La métrica se ha eliminado correctamente',
  })
}

export async function updateMetricForAllClients(): Promise<void> {
  if (!hasRole('professional')) return alertMessage(ownersOnly)
  const text = 'Estas medidas aparecerán disponibles para todos los clientes'
  let withoutRoom = 0
  const update = async () => ({ withoutRoom } = await callForAnswer('updateCustomMetricForAllClients'))
  if (!await confirmWhile({ text, confirmText: 'Si, actualizar' }, update)) return
  if (withoutRoom) {
    const some = withoutRoom === 1 ? 'Un cliente no las ha' : `${withoutRoom} clientes no las han`
    const why = `${some} recibido todas, porque cada uno puede tener hasta ${mostMetrics} métricas.`
    return alertMessage({ title: 'Métricas actualizadas en parte', text: why, icon: 'warning' })
  }
  await alertTimed({ title: '¡Genial!', text: 'Estas métricas ya están disponibles para todos' })
}
