import type { SubscriptionPlan } from './payments'
import type { Document, Instant } from './types'

/** An invitation sent by e-mail. */
export interface Guest extends Document {
  email: string
  name: string
  surname: string
  type: 'client' | 'collaborator'
  /** Of clients only: the id of the plan they are invited to, or "invitation" for none. */
  plan?: string
  /** The trainer who invites. */
  professionalId: string
  createdAt: Instant
  /** When the account was created. */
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
  /** The trainer has yet to be mailed about it. */
  isUntold?: true
}
