import type { SubscriptionPlan } from '@/collections/payments'
import type { Professional } from '@/collections/professionals'

/** The plan that a link names. Links that are about may outlive the sale of their plan. */
export const planOf = (
  trainer: Pick<Professional, 'paymentsData'> | undefined,
  id: string | undefined,
): SubscriptionPlan | undefined => trainer?.paymentsData?.products?.find((plan) => plan.id === id)
