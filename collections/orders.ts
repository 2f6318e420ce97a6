import type { FirstAnswers } from './clients'
import type { Addon, Coupon, SubscriptionPlan } from './payments'
import type { Document, Instant } from './types'

/**
 * An attempt to buy something by card. Its id is that of the card set-up at the payment service. It is stored before
 * the payment begins, and never leaves the server.
 */
export interface Order extends Document {
  /** `lost` if the seller's account has locked the platform out: only the seller can see whether it was paid. */
  state: 'open' | 'paid' | 'dropped' | 'lost'
  /** The hash of the set-up's secret. Somebody who knows the secret may repeat the call. */
  secretHash: string
  teamId: string
  /** The buyer's login account. `openFor` is the same while the order is open, so that nobody has two open ones. */
  accountId: string
  openFor?: string
  /** The buyer's name, email and credit, which is a negative balance, until the order is closed. */
  payer?: { name: string; email: string; balance?: number }
  /** Only for a visitor, until the order is closed. Meanwhile the order reserves a client's place. */
  newcomer?: { answers: FirstAnswers; hasMadeAccount: boolean }
  /** True for a client whose plan had ended, or who was archived. The open order reserves a place, too. */
  isReturning?: true

  goods: Goods
  coupon?: Coupon
  /** The price that the buyer has seen and accepted. */
  cents: number

  /** Ids at the payment service. Each is added by the step that has created it. */
  account: string
  paymentMethod: string
  customer?: string
  subscription?: string
  invoice?: string

  /** Why the order is given up. Its payment is not requested again. It is `dropped` once its invoice cannot be paid. */
  refusal?: string
  createdAt: Instant
  closedAt?: Instant
  /** When the buyer was first told that the order is paid. */
  toldAt?: Instant
}

/** The plan or product as it was when it was ordered. */
export type Goods =
  | ({ kind: 'plan' } & SubscriptionPlan)
  | ({ kind: 'product'; id: string } & Pick<Addon, 'name' | 'description' | 'price'>)
