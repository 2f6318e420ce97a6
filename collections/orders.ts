import type { FirstAnswers } from './clients'
import type { Addon, Coupon, SubscriptionPlan } from './payments'
import type { Document, Instant } from './types'

/**
 * One attempt to buy something by card, under the id of its card set-up. It is stored before the payment service hears
 * of it, and never leaves the server.
 */
export interface Order extends Document {
  /** `lost`: its account has shut the platform out, and only the seller can see whether it was charged. */
  state: 'open' | 'paid' | 'dropped' | 'lost'
  /** Of the set-up's secret: whoever has that may make the same call again. */
  secretHash: string
  teamId: string
  /** The buyer's login account, and the same again while the order is open: nobody has two open at once. */
  accountId: string
  openFor?: string
  /** Who the buyer is, until the order is closed. */
  payer?: { name: string; email: string }
  /** Of a visitor, until then too. His order keeps a place for him. */
  newcomer?: { answers: FirstAnswers; hasMadeAccount: boolean }
  /** Of a client whose plan had ended, or who was archived: his order keeps a place for him too. */
  isReturning?: true

  goods: Goods
  coupon?: Coupon
  /** What the buyer was shown, and agreed to. */
  cents: number

  /** Ids at the payment service, each from the step that has made it. */
  account: string
  paymentMethod: string
  customer?: string
  subscription?: string
  invoice?: string

  /** Why it is given up. From then on nobody asks for its payment; it is dropped once its invoice cannot be paid. */
  refusal?: string
  createdAt: Instant
  closedAt?: Instant
  /** When the buyer was first answered that it is paid. */
  toldAt?: Instant
}

/** As they were when they were ordered. */
export type Goods =
  | ({ kind: 'plan' } & SubscriptionPlan)
  | ({ kind: 'product'; id: string } & Pick<Addon, 'name' | 'description' | 'price'>)
