import type { Balance, Payout } from '@/collections/payments'
import type { Professional } from '@/collections/professionals'
import { ctsToEur } from '@/imports/startup/client/helpers/template/integrations'

/** The figures of the account, from what the payment service answers. */

export const euros = (cents: number) => `${ctsToEur(cents)} €`

export const balanceOf = ({ available, pending }: Balance): string =>
  ctsToEur((available[0]?.amount ?? 0) + (pending[0]?.amount ?? 0)).toFixed(2)

/** Euros on their way to the bank: all of them, and those that arrive next, with their time in milliseconds. */
export interface InTransit {
  pending: number
  nextAmount: number
  date: number
}

/** The payouts come newest first, so the last one arrives next. */
export function inTransitOf(payouts: readonly Pick<Payout, 'amount' | 'arrival_date'>[]): InTransit {
  const { amount = 0, arrival_date = 0 } = payouts.at(-1) ?? {}
  const total = payouts.reduce((sum, payout) => sum + payout.amount, 0)
  return { pending: ctsToEur(total), nextAmount: ctsToEur(amount), date: arrival_date * 1000 }
}

export interface PlaceCounts extends NonNullable<Professional['calculatedClients']> {
  /** By those who are paying to get in. A server of the version before does not tell. */
  heldPlaces?: number
}

export const vacancies = (
  places: number, { activeClientsPay, activeClientsGuest, heldPlaces = 0 }: PlaceCounts,
): number => Math.max(places - activeClientsPay - activeClientsGuest - heldPlaces, 0)
