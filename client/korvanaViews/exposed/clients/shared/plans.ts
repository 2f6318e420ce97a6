import type { SubscriptionPlan } from '@/collections/payments'
import type { Professional } from '@/collections/professionals'

/** Returns the plan that a link names, even if it is no longer sold: old links stay valid. */
export const planOf = (
  trainer: Pick<Professional, 'paymentsData'> | undefined,
  id: string | undefined,
): SubscriptionPlan | undefined => trainer?.paymentsData?.products?.find((plan) => plan.id === id)
