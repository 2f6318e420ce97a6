import type { ClientSubscription } from '@/collections/clients'

/** The client is being charged, or will be again. */
export const isRunning = ({ status }: Pick<ClientSubscription, 'status'>) =>
  !['canceled', 'past', 'activeGuest'].includes(status)

/** The client's card is charged again at the end of the period, by itself. */
export const isRenewed = (plan: Pick<ClientSubscription, 'status' | 'stripeSubscription' | 'cancel_at_period_end'>) =>
  !!plan.stripeSubscription && isRunning(plan) && !plan.cancel_at_period_end
