import type { New } from '@/both/platform/store'
import type { Documents } from '@/collections/documents'
import type { FileCollectionName } from '@/collections/files'
import type { Order } from '@/collections/orders'
import type { Role } from '@/collections/people'
import type { Document, Instant } from '@/collections/types'
import type { Mail } from '../../mail/mail'

/** A login account. Only `_id`, `email`, `isUnconfirmed` and `roles` ever leave the server. */
export interface Account extends Document {
  email: string
  /** The address in lower case, with which people sign in. */
  emailKey: string
  /**
   * Set until the address has been confirmed. Before that it gets only mails that are marked `isFixed`. Accounts from
   * before this field count as confirmed.
   */
  isUnconfirmed?: true
  /** The last confirmed address, in lower case, of an owner who has not confirmed the new one. */
  formerEmail?: string
  password: string
  roles: Role[]
  /** Set during a visitor's first payment, when nothing else may give the account its role. */
  isPaying?: true
  createdAt: Instant
  /** The signed-in devices, by the hash of their token. `player` is a phone's id for push notifications. */
  logins: { hash: string; createdAt: Instant; usedAt?: Instant; player?: string }[]
  /** Hashed marks of all devices that have ever signed in, the latest last. */
  devices?: string[]
  reset?: { hash: string; expiresAt: Instant }
  lastActivity?: { at: Instant; userAgent: string; appVersion: string; timeZone: string }
}

/** Keys that a trainer has entered for other services, encrypted, under the id of the trainer's record. */
interface Secrets extends Document {
  activeCampaignKey?: string
}

/** A file during its upload and shortly after: its future record, and who may continue the upload. */
export interface Upload<K extends FileCollectionName = FileCollectionName> extends Document {
  collection: K
  file: New<ServerDocuments[K]>
  owner: string
  createdAt: Instant
}

/** The id of a deleted file. No other file may take it, since its address is in mails. */
type FormerFile = Document

/** A part of long work that is still to be done, with its arguments (`outbox.ts`). */
interface Delivery extends Document {
  work?: string
  part?: object
  createdAt: Instant
}

/** A mail that is still to be sent (`mail/waiting.ts`). */
export interface WaitingMail extends Document {
  letter: Mail
  createdAt: Instant
  dueAt: Instant
  /** Set at the first failure: true if the whole mail was sent, but the mail server did not confirm it. */
  isUnanswered?: boolean
}

export interface ServerDocuments extends Documents {
  accounts: Account
  deliveries: Delivery
  formerFiles: FormerFile
  mails: WaitingMail
  orders: Order
  secrets: Secrets
  uploads: Upload
}

export type ServerCollection = keyof ServerDocuments
