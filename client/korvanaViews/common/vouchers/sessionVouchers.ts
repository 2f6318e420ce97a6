import type { SessionVoucher } from '@/collections/clients'
import { formatTextMonthYear } from '@/imports/startup/client/helpers/template/date-time'

/** Figures of a pack of sessions, as trainers and clients read them. The size of a pack is stored as it was typed. */

type Counts = Pick<SessionVoucher, 'sessions' | 'consumedSessions'>

export const sessionsLeft = ({ sessions, consumedSessions }: Counts): number => Number(sessions) - consumedSessions
export const isUsedUp = (voucher: Counts): boolean => sessionsLeft(voucher) === 0

/** Returns the used share in per cent. */
export const usedShare = ({ sessions, consumedSessions }: Counts): number =>
  Math.min(100, (100 * consumedSessions) / (Number(sessions) || 1))

interface Expiry {
  text: string
  isPast: boolean
}

/** Returns the text about a voucher's expiry. A voucher is valid on its last day, and can still be used after that. */
export function expiryOf({ expirationDate }: Pick<SessionVoucher, 'expirationDate'>, today: string): Expiry {
  if (!expirationDate) return { text: 'Sin caducidad', isPast: false }
  const isPast = expirationDate < today
  return { text: `${isPast ? 'Caducado el' : 'Caducidad:'} ${formatTextMonthYear(expirationDate)}`, isPast }
}
