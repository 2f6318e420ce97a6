import type { Draft } from '@/client/platform/drafts/useDraft'
import type { Client } from '@/collections/clients'
import type { EvolutionEntry } from '@/collections/evolution'
import type { Instant } from '@/collections/types'

/** Checks and photo sets are dated at midnight UTC of their day, wherever they are entered and read. */

/** What the forms for them are given. */
export interface EntryProps {
  client: Client
  /** The id of the event that the entry completes. */
  task?: string
}

/** From the "YYYY-MM-DD" of a date field. */
export const entryDate = (day: string): Instant => `${day}T00:00:00.000Z`

/** The device's midnight of that same day, for what writes dates in local time. */
export const localDay = (date: Instant): Date => new Date(`${date.slice(0, 10)}T00:00`)

/** Tells the entries of a list apart. */
export const keyOf = ({ id, date }: EvolutionEntry): string => id ?? date

/** Offline the next screen may not come. What stays in the form then is saved, and not sent once more. */
export const isSaved = ({ madeId, isChanged }: Draft<object>): boolean => !!madeId && !isChanged()
