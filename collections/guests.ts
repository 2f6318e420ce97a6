import type { SubscriptionPlan } from './payments'
import type { Document, Instant } from './types'

/** An invitation that was sent by email. */
export interface Guest extends Document {
  email: string
  name: string
  surname: string
  type: 'client' | 'collaborator'
  /** Only for clients: the id of the plan to which they are invited, or "invitation" for none. */
  plan?: string
  /** The trainer who invites. */
  professionalId: string
  createdAt: Instant
  /** The time at which the account was created. */
  enrolledAt?: Instant
}

/** Somebody who wanted to sign up while the trainer had no free place. */
export interface Lead extends Document {
  email: string
  name: string
  surname: string
  professionalId: string
  plan?: SubscriptionPlan
  createdAt: Instant
  /** True until the trainer is mailed about this person. */
  isUntold?: true
}
