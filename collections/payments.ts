import type { Document, Instant } from './types'

/** A recurring plan that a trainer sells. Its price and period never change. */
export interface SubscriptionPlan {
  id: string
  name: string
  description: string
  /** Euros, taxes included. */
  price: number
  /** Months between two charges. */
  frecuency: string
  /** Ids of the recurring price and of the product at the payment service. If the plan is renamed, both are new. */
  stripePlan: string
  stripeProduct: string
  removed: boolean
  /** Stored with this spelling. */
  updateAt?: Instant
}

/** A product that a trainer sells once. */
export interface Addon extends Document {
  name: string
  description: string
  /** Euros, taxes included, as typed. */
  price: string
  /** False if only the clients to whom it was offered can see it. */
  visibleAllClients: boolean
  professionalId: string
  removed: boolean
  createdAt: Instant
  updatedAt?: Instant
}

/** A discount as the payment service stores it. */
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

/** The payment service's data about a trainer's account. Amounts are in cents, times in seconds since 1970. */

export type Balance = Record<'available' | 'pending', { amount: number }[]>

export interface BalanceTransaction {
  id: string
  created: number
  type: string
  net: number
  amount: number
  fee: number
  description: string
}

export interface Payout {
  id: string
  amount: number
  status: string
  created: number
  arrival_date: number
}

export interface Payment {
  id: string
  amount: number
  status: string
  description: string
  customer?: string
  created: number
}

export interface Invoice {
  id: string
  total: number
  status: string
  /** A draft has neither number nor document. */
  number?: string
  invoice_pdf?: string
  customer?: string
  created: number
}
