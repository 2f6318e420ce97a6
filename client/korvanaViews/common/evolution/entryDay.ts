import type { Draft } from '@/client/platform/drafts/useDraft'
import type { Client } from '@/collections/clients'
import type { EvolutionEntry } from '@/collections/evolution'
import type { Instant } from '@/collections/types'

/** Checks and photo sets are dated at midnight UTC of their day, wherever they are entered and read. */

/** The props of the forms for checks and photos. */
export interface EntryProps {
  client: Client
  /** The id of the event that the entry completes. */
  task?: string
}

/** Returns an entry's date for the "YYYY-MM-DD" of a date field. */
export const entryDate = (day: string): Instant => `${day}T00:00:00.000Z`

/** Returns the device's midnight of an entry's day, for code that formats dates in local time. */
export const localDay = (date: Instant): Date => new Date(`${date.slice(0, 10)}T00:00`)

export const keyOf = ({ id, date }: EvolutionEntry): string => id ?? date

/** True if the form's content is already saved. Offline the form may stay open, and must not send it twice. */
export const isSaved = ({ madeId, isChanged }: Draft<object>): boolean => !!madeId && !isChanged()
