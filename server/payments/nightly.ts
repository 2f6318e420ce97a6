import { before, not, present, type Selector } from '@/both/platform/selector'
import type { Client } from '@/collections/clients'
import type { Job } from '@/server/platform/jobs'
import { report } from '@/server/platform/report'
import type { Services } from '@/server/platform/services'
import { followSubscription } from './clientPlans'
import { followAccount } from './connecting'
import { sellerOf } from './sellers'
import type { Seller } from './service/client'
import { putOffFurther } from './service/subscriptions'

/** What paid plans need without anybody having pressed a button. */

const nightly = (
  due: () => Selector<Client>, work: (seller: Seller, subscriptionId: string, services: Services) => Promise<void>,
): Job => ({
  at: '0 5 * * *',
  catchUpHours: 24,
  async run(services) {
    const paying = { 'subscriptionData.stripeSubscription': present, ...due() }
    for (const { subscriptionData } of await services.db.clients.find(paying, ['subscriptionData'])) {
      const { professionalId, stripeSubscription = '' } = subscriptionData
      await sellerOf(services, professionalId)
        .then((seller) => work(seller, stripeSubscription, services))
        .catch((error: unknown) => report(`Suscripción ${stripeSubscription}`, error))
    }
  },
})

const daysAgo = (days: number) => before(new Date(Date.now() - days * 86_400_000).toISOString())

/** What was paid for may last longer than a charge can be put off at once. */
export const putOffCharges = nightly(
  () => ({ 'subscriptionData.status': 'trialing', 'subscriptionData.planActiveDate': daysAgo(300) }),
  putOffFurther,
)

/** The service repeats an event for some days only. Whose period is over has been renewed, refused or ended since. */
export const followUntold = nightly(
  () => ({ 'subscriptionData.status': not('canceled'), 'subscriptionData.current_period_end': daysAgo(1) }),
  (seller, subscriptionId, services) => followSubscription(services, seller, subscriptionId),
)

/** Who can charge again, and whose event was lost, would sell nothing for good. */
export const followRestricted: Job = {
  at: '0 5 * * *',
  catchUpHours: 24,
  async run(services) {
    const restricted = await services.db.professionals.find({ 'paymentsData.cannotCharge': true }, ['paymentsData'])
    for (const { paymentsData: { knownAccount: account = '' } = {} } of restricted) {
      await followAccount(services, { account, ofAccount: 'updated' })
        .catch((error: unknown) => report(`Cuenta de pagos ${account}`, error))
    }
  },
}
