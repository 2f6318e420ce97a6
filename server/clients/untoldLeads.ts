import type { Job } from '@/server/platform/jobs'
import { retryAfterOutage } from '@/server/platform/retryAfterOutage'
import { transaction } from '@/server/platform/transaction'
import { tellOfLeads } from './shared/leads'

/** Tells owners of the leads for which they got no mail the day before, because they had already got too many. */
export const tellOfUntoldLeads: Job = {
  at: '0 9 * * *',
  catchUpHours: 12,
  async run(services) {
    const untold = await services.db.leads.find({ isUntold: true }, ['professionalId'])
    for (const ownerId of new Set(untold.map(({ professionalId }) => professionalId))) {
      await retryAfterOutage(services, () => transaction(services, (context) => tellOfLeads(context, ownerId)))
    }
  },
}
