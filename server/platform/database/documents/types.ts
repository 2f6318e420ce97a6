import type { New } from '@/both/platform/store'
import type { Documents } from '@/collections/documents'
import type { FileCollectionName } from '@/collections/files'
import type { Order } from '@/collections/orders'
import type { Role } from '@/collections/people'
import type { Document, Instant } from '@/collections/types'
import type { Mail } from '../../mail/mail'

/** A login account. It never leaves the server but for `_id`, `email`, `isUnconfirmed` and `roles`. */
export interface Account extends Document {
  email: string
  /** The address in lower case: what people sign in with. */
  emailKey: string
  /**
   * Nobody has shown yet that the address is theirs, so that it gets fixed letters only. Accounts made before there was
   * this field count as confirmed.
   */
  isUnconfirmed?: true
  /** In lower case: the last confirmed address of an owner who has changed to one that is not. */
  formerEmail?: string
  password: string
  roles: Role[]
  /** A visitor's first payment is under way: nothing else may give the account its role meanwhile. */
  isPaying?: true
  createdAt: Instant
  /** The devices that are signed in, by the hash of their token. A phone is known by its push id too. */
  logins: { hash: string; createdAt: Instant; usedAt?: Instant; player?: string }[]
  /** The hashed marks of the devices that have ever been signed in, the last one at the end. */
  devices?: string[]
  reset?: { hash: string; expiresAt: Instant }
  lastActivity?: { at: Instant; userAgent: string; appVersion: string; timeZone: string }
}

/** What a trainer confides to the server, under the id of the trainer's record; texts are encrypted. */
interface Secrets extends Document {
  activeCampaignKey?: string
}

/** A file that is on its way, or arrived a moment ago: the record that it gets, and who may go on with it. */
export interface Upload<K extends FileCollectionName = FileCollectionName> extends Document {
  collection: K
  file: New<ServerDocuments[K]>
  owner: string
  createdAt: Instant
}

/** The id of a file that is gone. Its address stands in letters, so it is nobody else's to take. */
type FormerFile = Document

/** A part of long work that is still to be done, with what that needs (`owed.ts`). */
interface Delivery extends Document {
  work?: string
  part?: object
  createdAt: Instant
}

/** A mail that waits for the mail server (`mail/waiting.ts`). */
export interface WaitingMail extends Document {
  letter: Mail
  createdAt: Instant
  dueAt: Instant
  /** Whether all of it was sent once, and no answer came. It is there once the letter has failed to go. */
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
