import type { Evolution } from './evolution'
import type { AnsweredQuestion, ClientForm } from './forms'
import type { NutritionPlan } from './nutrition'
import type { Coupon } from './payments'
import type { Compliance, Consents, Notifications, ServiceMode } from './people'
import type { Document, Instant } from './types'

/** A trainee. */
export interface Client extends Document {
  userId: string
  /** Profile photo, in `Images`. */
  imgId?: string
  tags?: string[]
  /** `FilesForClients` ids shared with this client alone. */
  documents?: string[]
  personalData: ClientPersonalData
  subscriptionData: ClientSubscription
  evolution: Evolution
  /** The first plan is shown by default. */
  nutrition?: { plan?: NutritionPlan[] }
  notifications?: Notifications
  consents?: Consents
  createdAt: Instant
  updatedAt?: Instant
}

export interface ClientPersonalData {
  name: string
  surname: string
  email: string
  /** Nobody has shown yet that the address is his, so it gets no mails from the team. */
  isEmailUnconfirmed?: true
  phone?: string
  /** Midnight UTC of the day. */
  birthdate: Instant
  /** Readers take "man" and "woman" for "male" and "female". */
  gender?: 'male' | 'female' | 'man' | 'woman'
  /** The trainer's notes on the client. */
  notes: string
  /** Answers to the seven health questions, in their order. */
  parQ: ('si' | 'no')[]
  initialForm?: AnsweredQuestion[]
  /** Absent: no initial form was sent. */
  initialFormCompleted?: boolean
  /** The day it was sent, then the day it was answered. */
  initialFormCompletedDate?: Instant
  forms?: ClientForm[]
  /** Present on sample clients, whatever its value. */
  demo?: unknown
}

/** What somebody tells of himself on becoming a client. */
export interface FirstAnswers extends Record<`parq${1 | 2 | 3 | 4 | 5 | 6 | 7}`, 'si' | 'no'> {
  /** The invitation whose link has led him here. */
  invitation?: string
  /** Given by the links of mails alone: he has read one at his address. */
  proof?: string
  name: string
  surname: string
  gender?: 'male' | 'female'
  /** The goal, in words. */
  target?: string
  birthdate: string
  weight: string
  height: string
}

/** The client's links to trainers, and what the client has bought from them. */
export interface ClientSubscription {
  /** The owning trainer. */
  professionalId: string
  /** Trainers assigned to the client; with none, the client awaits assignment. */
  collaboratorId?: string[]
  /** Never false: absent unless archived. */
  archived?: true
  /** `LiveSessions` ids: the places that he lost by being archived, and has again on coming back. */
  lostPlaces?: string[]
  /** He came unasked, and no trainer has worked with him yet: he takes a place only once his address is confirmed. */
  isUninvited?: true
  mode?: ServiceMode
  compliance: Compliance & { lastCalEventCompleted?: Instant }

  status: PlanStatus
  /** "Invitado" for a guest. */
  plan_name: string
  plan_description?: string
  /** Euros. */
  plan_price?: number
  /** Months between two charges. */
  plan_frecuency?: string
  /** False while a paid plan waits for the trainer to start the service. */
  planActive?: boolean
  planActiveDate?: Instant
  start_date?: Instant
  current_period_end?: Instant
  canceled_at?: Instant
  /** The plan ends with the period instead of renewing. */
  cancel_at_period_end?: boolean
  /** It ends on this day, after further renewals. */
  cancel_at?: Instant
  /** Nothing is charged until the trainer resumes that at the payment service. */
  isPaused?: true
  canceledBy?: 'Cliente' | 'Entrenador'
  coupon?: Coupon
  /** Ids at the payment service. */
  stripeSubscription?: string
  stripeCustomer?: string
  stripePlan?: string
  /** The payment service's page on which he pays what his card has not paid, or confirms a change of plan. */
  confirmPlanAt?: string
  /** The id of the plan that waits for that, if it is a change. */
  confirmPlan?: string
  /** When the payment service was asked for what stands here: an older answer never replaces a newer one. */
  askedAt?: Instant
  /** Ids of plans offered to a guest. */
  offeredPlans?: { plan: string }[]
  /** An offered plan awaits payment. */
  waitingForOfferedPlan?: boolean

  /** Products (`Addons` ids) offered to this client alone. */
  privateAddonsOffered?: { addon: string; offerDate: Instant }[]
  purchasedAddons?: PurchasedAddon[]
  /** The trainer has not seen the last purchase yet. */
  unreadPurchases?: boolean
  /** Newest first. */
  sessionVouchers?: SessionVoucher[]
  /** Of the offered products and of `unreadPurchases`. */
  updatedAt?: Instant
}

export type PlanStatus =
  | 'active'
  | 'trialing'
  /** No paid plan. */
  | 'activeGuest'
  /** The payment was refused. */
  | 'issue'
  /** The first payment was not completed. */
  | 'incomplete'
  | 'canceled'
  /** A renewal payment failed and is being retried. */
  | 'past_due'
  /** The plan is over: no longer one of the trainer's current clients. */
  | 'past'

/** A product as it was when bought. */
export interface PurchasedAddon {
  name: string
  description: string
  /** Euros, as text like the price after a coupon. */
  price: string
  newPrice?: string
  coupon?: Coupon
  date: Instant
}

/** A pack of sessions whose use the trainer records one by one. */
export interface SessionVoucher {
  id: string
  name: string
  /** Size of the pack, as typed. */
  sessions: string
  /** Last valid day as "YYYY-MM-DD", or empty. */
  expirationDate: string
  consumedSessions: number
  visibleToClients: boolean
  /** In the order of redemption; absent until the first. */
  redeemDates?: VoucherRedemption[]
  createdAt: Instant
  updatedAt: Instant
}

export interface VoucherRedemption {
  /** Those of earlier versions have none, and are known by their number. */
  id?: string
  /** From 1. */
  sessionNumber: number
  /** Midnight UTC of the day. */
  sessionDate: Instant
  comment: string
  /** The trainer credited with the session. */
  professionalId: string
  profName: string
}
