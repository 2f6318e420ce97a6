import { watch } from 'vue'
import { declareState, temporary } from '@/client/platform/state'
import type { BalanceTransaction, Coupon, Payment, Payout } from '@/collections/payments'
import { account } from './account'
import type { InTransit, PlaceCounts } from './figures'

const figures = {
  balance: temporary<string>(),
  inTransit: temporary<InTransit>(),
  balanceTransactionsList: temporary<BalanceTransaction[]>(),
  countAllClients: temporary<PlaceCounts>(),
  stripePaymentIntentsList: temporary<Payment[]>(),
  stripePayoutsList: temporary<Payout[]>(),
  stripeCouponList: temporary<Coupon[]>(),
}

/** The last answers about the account, shown until newer ones arrive, and the ids that the dialogs edit. */
export const paymentsState = declareState({
  ...figures,
  editPlan: temporary<string>(),
  editProduct: temporary<string>(),
})

// Clears the answers when the account changes.
watch(account, () => {
  for (const name of Object.keys(figures)) Object.assign(paymentsState, { [name]: undefined })
}, { flush: 'sync' })
