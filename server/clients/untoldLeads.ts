import type { Job } from '@/server/platform/jobs'
import { retryAfterOutage } from '@/server/platform/retryAfterOutage'
import { transaction } from '@/server/platform/transaction'
import { tellOfLeads } from './shared/leads'

/** For the owners who were sent too many mails about them the day before. */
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
