import type { Evolution } from './evolution'
import type { AnsweredQuestion, ClientForm } from './forms'
import type { NutritionPlan } from './nutrition'
import type { Coupon } from './payments'
import type { Compliance, Consents, Notifications, ServiceMode } from './people'
import type { Document, Instant } from './types'

/** A trainee. */
export interface Client extends Document {
  userId: string
  /** The id of the profile photo in `Images`. */
  imgId?: string
  tags?: string[]
  /** `FilesForClients` ids of the documents that are shared with this client alone. */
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
  /** True until the email is proved to be the client's. Before that, the team's mails are not sent to it. */
  isEmailUnconfirmed?: true
  phone?: string
  /** Midnight UTC of the day. */
  birthdate: Instant
  /** "man" and "woman" mean the same as "male" and "female". */
  gender?: 'male' | 'female' | 'man' | 'woman'
  /** The trainer's notes on the client. */
  notes: string
  /** The answers to the seven health questions, in their order. */
  parQ: ('si' | 'no')[]
  initialForm?: AnsweredQuestion[]
  /** Missing if no initial form was sent. */
  initialFormCompleted?: boolean
  /** The day on which the initial form was sent, then the day on which it was answered. */
  initialFormCompletedDate?: Instant
  forms?: ClientForm[]
  /** Present on sample clients, whatever its value. */
  demo?: unknown
}

/** The answers of somebody who becomes a client. */
export interface FirstAnswers extends Record<`parq${1 | 2 | 3 | 4 | 5 | 6 | 7}`, 'si' | 'no'> {
  /** The id of the invitation whose link was followed. */
  invitation?: string
  /** Proves that the email is the client's, since only links in mails contain it. */
  proof?: string
  name: string
  surname: string
  gender?: 'male' | 'female'
  /** The goal in words. */
  target?: string
  birthdate: string
  weight: string
  height: string
}

/** The client's links to trainers, and what the client has bought from them. */
export interface ClientSubscription {
  /** The owner of the team that trains the client. */
  professionalId: string
  /** The trainers assigned to the client. Without any, the client waits to be assigned. */
  collaboratorId?: string[]
  /** Missing unless the client is archived. Never false. */
  archived?: true
  /** `LiveSessions` ids of the places that the client lost by being archived, and gets again on coming back. */
  lostPlaces?: string[]
  /** True for an uninvited client with whom no trainer has worked: he takes a place only with a confirmed email. */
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
  /** False while a paid plan waits until the trainer starts the service. */
  planActive?: boolean
  planActiveDate?: Instant
  start_date?: Instant
  current_period_end?: Instant
  canceled_at?: Instant
  /** True if the plan ends with the period, instead of being renewed. */
  cancel_at_period_end?: boolean
  /** The day on which the plan ends, after further renewals. */
  cancel_at?: Instant
  /** True while nothing is charged, until the trainer resumes that at the payment service. */
  isPaused?: true
  canceledBy?: 'Cliente' | 'Entrenador'
  coupon?: Coupon
  /** Cents that the payment service will subtract from the next payments, after a change to a cheaper plan. */
  credit?: number
  /** Ids at the payment service. */
  stripeSubscription?: string
  stripeCustomer?: string
  stripePlan?: string
  /** The payment service's page on which the client pays after a failed charge, or confirms a change of plan. */
  confirmPlanAt?: string
  /** The id of the new plan, if a change waits for the client there. */
  confirmPlan?: string
  /** When these fields were requested from the payment service: an older answer never replaces a newer one. */
  askedAt?: Instant
  /** Ids of plans offered to a guest. */
  offeredPlans?: { plan: string }[]
  /** True while an offered plan waits for its payment. */
  waitingForOfferedPlan?: boolean

  /** Products (`Addons` ids) offered to this client alone. */
  privateAddonsOffered?: { addon: string; offerDate: Instant }[]
  purchasedAddons?: PurchasedAddon[]
  /** True until the trainer has seen the last purchase. */
  unreadPurchases?: boolean
  /** Newest first. */
  sessionVouchers?: SessionVoucher[]
  /** The time of the last change to the offered products or to `unreadPurchases`. */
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
  /** Euros, as text. So is `newPrice`, the price after a coupon. */
  price: string
  newPrice?: string
  coupon?: Coupon
  date: Instant
}

/** A pack of sessions whose use the trainer records one by one. */
export interface SessionVoucher {
  id: string
  name: string
  /** The size of the pack, as typed. */
  sessions: string
  /** The last valid day as "YYYY-MM-DD", or empty. */
  expirationDate: string
  consumedSessions: number
  visibleToClients: boolean
  /** In the order of redemption. Missing until the first. */
  redeemDates?: VoucherRedemption[]
  createdAt: Instant
  updatedAt: Instant
}

export interface VoucherRedemption {
  /** Missing in redemptions of earlier versions, which are identified by their number. */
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
