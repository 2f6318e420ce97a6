import { notSetUp } from '@/both/payments/texts'
import { Refusal } from '@/both/platform/caller'
import type { Services } from '@/server/platform/services'
import type { Seller } from './service/client'

/** Returns the payment account of the team's owner, through which the whole team sells. Pages never choose it. */
export async function sellerOf({ db, settings }: Pick<Services, 'db' | 'settings'>, teamId: string): Promise<Seller> {
  if (!settings.STRIPE_SECRET_KEY) throw new Refusal(notSetUp)
  const owner = await db.professionals.get(teamId, ['paymentsData.stripe_user_id'])
  const account = owner?.paymentsData?.stripe_user_id
  if (!account) throw new Refusal('Todavía no hay una cuenta de pagos conectada.')
  return { settings, account }
}
