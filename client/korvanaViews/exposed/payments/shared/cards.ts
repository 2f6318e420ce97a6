import type { TrainerRow } from '@/both/account/rows'
import { notSetUp, takesNoCards } from '@/both/payments/texts'
import { settings } from '@/client/platform/settings'

/** Returns why this trainer cannot be paid by card, or undefined if he can. */
export function cardObstacle(trainer: Pick<TrainerRow, 'paymentsData'> | undefined): string | undefined {
  if (!settings.STRIPE_KEY) return notSetUp
  const { stripe_user_id, cannotCharge } = trainer?.paymentsData ?? {}
  return trainer && (!stripe_user_id || cannotCharge) ? takesNoCards : undefined
}
