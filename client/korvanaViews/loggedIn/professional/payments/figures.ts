import type { Balance, Payout } from '@/collections/payments'
import type { Professional } from '@/collections/professionals'
import { ctsToEur } from '@/imports/startup/client/helpers/template/integrations'

/** The account's amounts and numbers, computed from the answers of the payment service. */

export const euros = (cents: number) => `${ctsToEur(cents)} €`

export const balanceOf = ({ available, pending }: Balance): string =>
  ctsToEur((available[0]?.amount ?? 0) + (pending[0]?.amount ?? 0)).toFixed(2)

/** Payouts on their way to the bank: the total and the next amount in euros, and its arrival in milliseconds. */
export interface InTransit {
  pending: number
  nextAmount: number
  date: number
}

/** Summarises payouts. They are sorted from the newest to the oldest, so the last one arrives next. */
export function inTransitOf(payouts: readonly Pick<Payout, 'amount' | 'arrival_date'>[]): InTransit {
  const { amount = 0, arrival_date = 0 } = payouts.at(-1) ?? {}
  const total = payouts.reduce((sum, payout) => sum + payout.amount, 0)
  return { pending: ctsToEur(total), nextAmount: ctsToEur(amount), date: arrival_date * 1000 }
}

export interface PlaceCounts extends NonNullable<Professional['calculatedClients']> {
  /** Places reserved for people who are paying right now. Missing if the server still has the previous version. */
  heldPlaces?: number
}

export const vacancies = (
  places: number, { activeClientsPay, activeClientsGuest, heldPlaces = 0 }: PlaceCounts,
): number => Math.max(places - activeClientsPay - activeClientsGuest - heldPlaces, 0)
