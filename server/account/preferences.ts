import { z } from 'zod'
import { mutations } from '@/both/account/mutations'
import { mostMetrics } from '@/both/evolution/metrics'
import { Refusal } from '@/both/platform/caller'
import type { CustomMetric } from '@/collections/evolution'
import { flag, id, instant, lastSeen, shapeOf, text } from '@/server/platform/arguments'
import { expectOwn, method } from '@/server/platform/declare'
import { runMutation, trainerMutation } from '@/server/platform/mutations'
import { transaction } from '@/server/platform/transaction'

/** Changes a trainer's preferences, for their own work and for their clients. */

/** Clients that are changed in one transaction. Other people have their turn between two transactions. */
const atOnce = 40

const metric = shapeOf<CustomMetric>()({ id, name: text(200), unit: text(50), date: instant })

export const preferenceMethods = {
  newCustomMetricForProfessional: trainerMutation([metric], mutations.newCustomMetricForProfessional),
  deleteCustomMetricForProfessional: trainerMutation([id], mutations.deleteCustomMetricForProfessional),

  /** Gives each client the owner's metrics that they lack, besides their own. Returns how many had no room for them. */
  updateCustomMetricForAllClients: method('trainer', [], async (context) => {
    const { db, caller: { role, teamId } } = context
    if (role !== 'professional') throw new Refusal('Sólo el gerente puede editar estas métricas.')
    const { customMetrics = [] } = (await db.professionals.get(teamId, ['customMetrics'])) ?? {}
    const ids = (await db.clients.find({ 'subscriptionData.professionalId': teamId }, [])).map(({ _id }) => _id)
    const groups = await db.clients.inGroups(ids, atOnce)
    const full = new Set<string>()
    await context.commit()
    for (const some of groups) {
      await transaction(context, () => db.clients.updateEach(some, ({ _id, evolution: { metrics } }) => {
        for (const { id: metricId, name, unit } of customMetrics) {
          if (metrics.some((own) => own.id === metricId)) continue
          if (metrics.length < mostMetrics) metrics.push({ id: metricId, name, unit })
          else full.add(_id)
        }
      }))
    }
    return { withoutRoom: full.size }
  }),

  changeAppMenu: method('owner', [id, z.enum(['sessions', 'nutrition'])], async (context, accountId, menu) => {
    expectOwn(accountId, context.caller.accountId)
    await runMutation(context, mutations.changeAppMenu, accountId, menu)
  }),
  bookingPreferences: trainerMutation([z.enum(['all', 'week', 'day'])], mutations.bookingPreferences),
  chatPreferences: trainerMutation([z.enum(['yes', 'no'])], mutations.chatPreferences),
  chatWelcomeMsg: trainerMutation([text(), lastSeen(text())], mutations.chatWelcomeMsg),
  printConfig: trainerMutation([flag, flag], mutations.printConfig),
  notifyConfig: trainerMutation([flag], mutations.notifyConfig),
}
