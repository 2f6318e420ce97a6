import type { TrainerRow } from '@/both/account/rows'
import { notSetUp, takesNoCards } from '@/both/payments/texts'
import { settings } from '@/client/platform/settings'

/** Why nothing of this trainer's can be paid by card, if so. */
export function cardObstacle(trainer: Pick<TrainerRow, 'paymentsData'> | undefined): string | undefined {
  if (!settings.STRIPE_KEY) return notSetUp
  const { stripe_user_id, cannotCharge } = trainer?.paymentsData ?? {}
  return trainer && (!stripe_user_id || cannotCharge) ? takesNoCards : undefined
}
