import { declareState, temporary } from '@/client/platform/state'
import type { SubscriptionPlan } from '@/collections/payments'
import type { SignUpAnswers } from './signUpAnswers'

/** What the pages on which somebody becomes a client hand on. */
export const checkoutState = declareState({
  'product': temporary<SubscriptionPlan>('device'),
  /** It was paid a moment ago, and the trainer's ad accounts have not heard of it. */
  'isPlanPaid': temporary<boolean>('device'),
  'set-goal': temporary<string>('device'),
  'clientSignUpTags': temporary<string[]>('device'),
  'formCompleted': temporary<Partial<SignUpAnswers>>('device'),
})
