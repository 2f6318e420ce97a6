import { declareState, temporary } from '@/client/platform/state'
import type { SubscriptionPlan } from '@/collections/payments'
import type { SignUpAnswers } from './signUpAnswers'

/** State that the checkout pages pass on to each other. */
export const checkoutState = declareState({
  'product': temporary<SubscriptionPlan>('device'),
  /** True if the plan was paid just now, and the trainer's ad accounts have not been told yet. */
  'isPlanPaid': temporary<boolean>('device'),
  'set-goal': temporary<string>('device'),
  'clientSignUpTags': temporary<string[]>('device'),
  'formCompleted': temporary<Partial<SignUpAnswers>>('device'),
})
