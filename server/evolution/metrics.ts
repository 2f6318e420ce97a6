import { z } from 'zod'
import { bodyWeightId, mostMetrics } from '@/both/evolution/metrics'
import { Refusal } from '@/both/platform/caller'
import { expectUnchanged } from '@/both/platform/versions'
import type { ClientMetric, Evolution } from '@/collections/evolution'
import { now } from '@/collections/types'
import { changeClient } from '@/server/clients/shared/change'
import { id, lastSeen, shapeOf, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { figure } from './figure'

/** The metrics of a client and their goals, which only trainers choose. */

function metricOf({ metrics }: Evolution, metricId: string): ClientMetric {
  const metric = metrics.find((each) => each.id === metricId)
  if (!metric) throw new Refusal('Este cliente ya no tiene esta métrica.')
  return metric
}

const notes = text(20_000)
const newMetric = shapeOf<Omit<ClientMetric, 'id' | 'data' | 'updatedAt'>>()({
  name: text(200), goal: figure, unit: text(50), current: figure,
})

export const metricMethods = {
  newMetricForClient: method('trainer', [id, newMetric], async (context, clientId, given) => {
    if (!given.name.trim()) throw new Refusal('Escribe el nombre de la métrica.')
    const start = given.current ? { data: [{ t: now(), y: given.current }], updatedAt: now() } : {}
    const metric = { ...given, id: context.newId(), ...start }

    await changeClient(context, clientId, ({ evolution: { metrics } }) => {
      if (metrics.length >= mostMetrics) throw new Refusal(`Un cliente puede tener hasta ${mostMetrics} métricas.`)
      metrics.push(metric)
    })
  }),

  updateMetricGoal: method(
    'trainer',
    [id, figure, z.object({ id }), lastSeen(text(50))],
    async (context, clientId, goal, metric, known) => {
      await changeClient(context, clientId, ({ evolution }) => {
        const stored = metricOf(evolution, metric.id)
        expectUnchanged(stored.goal, known)
        stored.goal = goal
      })
    },
  ),

  /** Removes a metric. Its values stay in the saved checks. */
  removeMetricForClient: method('trainer', [id, id], async (context, clientId, metricId) => {
    await changeClient(context, clientId, ({ evolution }) => {
      if (metricId === bodyWeightId) throw new Refusal('El peso corporal no se puede eliminar.')
      evolution.metrics = evolution.metrics.filter((metric) => metric.id !== metricId)
    })
  }),

  /** Saves the trainers' notes, which the client never receives. */
  updateGoal: method('trainer', [id, notes, lastSeen(notes)], async (context, clientId, given, opened) => {
    await changeClient(context, clientId, ({ evolution }) => {
      expectUnchanged(evolution.goalText, opened)
      evolution.goalText = given
    })
  }),
}
