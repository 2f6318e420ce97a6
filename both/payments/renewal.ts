import type { ClientSubscription } from '@/collections/clients'

/** True while the client has a paid plan, even if the last payment has failed. */
export const isRunning = ({ status }: Pick<ClientSubscription, 'status'>) =>
  !['canceled', 'past', 'activeGuest'].includes(status)

/** True if the client's card is charged again automatically at the end of the period. */
export const isRenewed = (plan: Pick<ClientSubscription, 'status' | 'stripeSubscription' | 'cancel_at_period_end'>) =>
  !!plan.stripeSubscription && isRunning(plan) && !plan.cancel_at_period_end

/** True if the card was refused: the payment service is still retrying it, or has given up. */
export const isUnpaid = ({ status }: Pick<ClientSubscription, 'status'>) => status === 'past_due' || status === 'issue'
