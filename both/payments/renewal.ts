import type { ClientSubscription } from '@/collections/clients'

/** The client is being charged, or will be again. */
export const isRunning = ({ status }: Pick<ClientSubscription, 'status'>) =>
  !['canceled', 'past', 'activeGuest'].includes(status)

/** The client's card is charged again at the end of the period, by itself. */
export const isRenewed = (plan: Pick<ClientSubscription, 'status' | 'stripeSubscription' | 'cancel_at_period_end'>) =>
  !!plan.stripeSubscription && isRunning(plan) && !plan.cancel_at_period_end

/** His card was refused: the service is still trying it, or has given up. */
export const isUnpaid = ({ status }: Pick<ClientSubscription, 'status'>) => status === 'past_due' || status === 'issue'
