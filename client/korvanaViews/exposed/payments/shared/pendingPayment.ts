import { onLogout } from '@/client/platform/accounts/accounts'
import { withTabStorage } from '@/client/platform/device/storage'

/**
 * A payment whose outcome the buyer does not know yet. While he confirms it in his bank's app, his phone may close the
 * page. The tab stores what is needed to find the payment again, but no secret.
 */
export interface PendingPayment {
  /** The id of its card set-up, and so of its order. */
  id: string
  subdomain: string
  /** The address of its card page. */
  page: string
  /** The email with which a visitor will sign in. */
  email?: string
}

const name = 'payment-under-way'

export const keepPayment = (payment: PendingPayment): void =>
  withTabStorage((storage) => storage.setItem(name, JSON.stringify(payment)))
export const forgetPayment = (): void => withTabStorage((storage) => storage.removeItem(name))
onLogout(forgetPayment)

/** Returns the stored payment, if it was begun at this trainer's. */
export function keptPayment(subdomain: string): PendingPayment | undefined {
  const text = withTabStorage((storage) => storage.getItem(name))
  const payment = text ? (JSON.parse(text) as PendingPayment) : undefined
  return payment?.subdomain === subdomain ? payment : undefined
}
