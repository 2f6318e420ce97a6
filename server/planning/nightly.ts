import { missing } from '@/both/platform/selector'
import type { Job } from '@/server/platform/jobs'
import { report } from '@/server/platform/report'
import { retryAfterOutage } from '@/server/platform/retryAfterOutage'
import { recalculateComplianceClient } from './shared/compliance'

/**
 * Recalculates compliance every night. It also changes with time: a client who stops training must not keep the last
 * good figure.
 */
export const recountCompliance: Job = {
  at: '15 3 * * *',
  catchUpHours: 24,
  async run(services) {
    for (const { _id } of await services.db.clients.find({ 'subscriptionData.archived': missing }, ['userId'])) {
      await retryAfterOutage(services, () => recalculateComplianceClient(services, _id))
        .catch((error: unknown) => report(`Cumplimiento de ${_id}`, error))
    }
  },
}
