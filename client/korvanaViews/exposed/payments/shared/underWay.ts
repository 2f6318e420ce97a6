import { onLogout } from '@/client/platform/accounts/accounts'
import { withTabStorage } from '@/client/platform/device/storage'

/**
 * A payment that was pressed, and of whose end its buyer has not heard. While he confirms it in his bank's app, his
 * phone may end the page. The tab keeps what finds it again, but no secret.
 */
export interface PaymentUnderWay {
  /** Of its card set-up, and so of its order. */
  id: string
  subdomain: string
  /** The address of its card page. */
  page: string
  /** Of a visitor, by which he will enter. */
  email?: string
}

const name = 'payment-under-way'

export const keepPayment = (payment: PaymentUnderWay): void =>
  withTabStorage((storage) => storage.setItem(name, JSON.stringify(payment)))
export const forgetPayment = (): void => withTabStorage((storage) => storage.removeItem(name))
onLogout(forgetPayment)

/** The one that was begun at this trainer's. */
export function keptPayment(subdomain: string): PaymentUnderWay | undefined {
  const text = withTabStorage((storage) => storage.getItem(name))
  const payment = text ? (JSON.parse(text) as PaymentUnderWay) : undefined
  return payment?.subdomain === subdomain ? payment : undefined
}
