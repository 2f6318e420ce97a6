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

/** Updates paid plans and payment accounts every night. */

/** For `catch`: logs a failure. A disconnected account is not one, and what the service refuses is logged already. */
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

/** Postpones charges further. The time that was paid may be longer than a charge can be postponed at once. */
export const putOffCharges = nightly(
  () => ({ 'subscriptionData.status': 'trialing', 'subscriptionData.planActiveDate': daysAgo(300) }),
  putOffFurther,
)

/**
 * Updates plans after lost events, which the service repeats for some days only. If the period is over, the plan was
 * renewed, refused or ended. An open payment may have been made, or be too late. A credit may have been given back at
 * the service, of which no event of the plan tells.
 */
export const followUntold = nightly(
  () => ({
    anyOf: [
      { 'subscriptionData.status': not('canceled'), 'subscriptionData.current_period_end': daysAgo(1) },
      { 'subscriptionData.status': 'past_due' },
      { 'subscriptionData.confirmPlanAt': present },
      { 'subscriptionData.credit': present },
    ],
  }),
  (seller, subscriptionId, services) => followSubscription(services, seller, subscriptionId),
)

/** Updates all payment accounts. After a lost event, a trainer would never sell again, or buyers would try in vain. */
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
