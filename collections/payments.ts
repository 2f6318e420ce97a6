import type { Document, Instant } from './types'

/** A recurring plan that a trainer sells. Only its name and description ever change. */
export interface SubscriptionPlan {
  id: string
  name: string
  description: string
  /** Euros, taxes included. */
  price: number
  /** Months between two charges. */
  frecuency: string
  /** Ids of the recurring price and of the product at the payment service. */
  stripePlan: string
  stripeProduct: string
  removed: boolean
  /** Spelled so. */
  updateAt?: Instant
}

/** A product that a trainer sells once. */
export interface Addon extends Document {
  name: string
  description: string
  /** Euros, taxes included, as typed. */
  price: string
  /** False: only the clients to whom it was offered see it. */
  visibleAllClients: boolean
  professionalId: string
  removed: boolean
  createdAt: Instant
  updatedAt?: Instant
}

/** A discount as the payment service keeps it. */
export interface Coupon {
  /** The code that a client types. */
  id: string
  name?: string
  percent_off?: number
  /** Cents. */
  amount_off?: number
  currency?: string
  duration: 'once' | 'forever' | 'repeating'
  duration_in_months?: number
  /** Seconds since 1970. */
  redeem_by?: number
  max_redemptions?: number
  times_redeemed?: number
  valid?: boolean
}
