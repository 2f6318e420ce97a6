import { Refusal } from '@/both/platform/caller'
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

/** Who has disconnected his account is no failure, and what the service refuses stands in the log already. */
const failed = (what: string) => (error: unknown) => {
  if (!(error instanceof Refusal)) report(what, error)
}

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
        .catch(failed(`Suscripción ${stripeSubscription}`))
    }
  },
})

const daysAgo = (days: number) => before(new Date(Date.now() - days * 86_400_000).toISOString())

/** What was paid for may last longer than a charge can be put off at once. */
export const putOffCharges = nightly(
  () => ({ 'subscriptionData.status': 'trialing', 'subscriptionData.planActiveDate': daysAgo(300) }),
  putOffFurther,
)

/**
 * The service repeats an event for some days only. Whose period is over has been renewed, refused or ended since, and
 * who had something to pay may have done so, or be too late for it.
 */
export const followUntold = nightly(
  () => ({
    'subscriptionData.status': not('canceled'),
    'anyOf': [
      { 'subscriptionData.current_period_end': daysAgo(1) },
      { 'subscriptionData.status': 'past_due' },
      { 'subscriptionData.confirmPlanAt': present },
    ],
  }),
  (seller, subscriptionId, services) => followSubscription(services, seller, subscriptionId),
)

/** Where an event was lost, a trainer would sell nothing for good, or his buyers fill in every step for nothing. */
export const followAccounts: Job = {
  at: '0 5 * * *',
  catchUpHours: 24,
  async run(services) {
    const field = 'paymentsData.stripe_user_id'
    const connected = await services.db.professionals.find({ [field]: present }, [field])
    for (const { paymentsData: { stripe_user_id: account = '' } = {} } of connected) {
      await followAccount(services, { account, ofAccount: 'updated' })
        .catch(failed(`Cuenta de pagos ${account}`))
    }
  },
}
