import type { TrainerRow } from '@/both/account/rows'
import { properName } from '@/both/people'
import { labelOf } from './strings'

// Amounts and codes of the payment service, as the trainer reads them

export const ctsToEur = (cents: number) => cents / 100

export const stripeTransactionType = labelOf({ charge: 'Cargo', payout: 'Transferencia' })

export const stripeTransactionDesc = (description: string) =>
  description === 'Subscription creation' ? 'Suscripción creada' : description

type Badge = [kind: 'success' | 'dark' | 'warning' | 'primary', text: string]

/** Returns a helper that formats a status as the markup of a badge. An unknown status shows its code. */
function badgeOf(badges: Record<string, Badge>) {
  const known = new Map(Object.entries(badges))
  return (status: string) => {
    const [kind, text] = known.get(status) ?? []
    if (!text) return `<span class="badge badge-warning">${escapeMarkup(status)}</span>`
    return `<span class="badge badge-${kind}" title="${status}">${text}</span>`
  }
}

const escapeMarkup = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)

export const stripePaymentIntentStatus = badgeOf({
  succeeded: ['success', 'Correcto'],
  canceled: ['dark', 'Cancelado'],
  processing: ['warning', 'En proceso'],
  requires_payment_method: ['warning', 'Sin pagar'],
  requires_confirmation: ['warning', 'Por confirmar'],
  requires_action: ['warning', 'Por confirmar'],
  requires_capture: ['warning', 'Retenido'],
  refunded: ['dark', 'Devuelto'],
  partly_refunded: ['warning', 'Devuelto en parte'],
})

export const stripeInvoiceStatus = badgeOf({
  paid: ['success', 'Pagada'],
  void: ['dark', 'Nula'],
  draft: ['warning', 'Borrador'],
  open: ['warning', 'Pendiente'],
  uncollectible: ['warning', 'Incobrable'],
})

export const stripePayoutStatus = badgeOf({
  in_transit: ['primary', 'En camino'],
  paid: ['success', 'Completada'],
  pending: ['warning', 'Pendiente'],
  canceled: ['warning', 'Cancelada'],
  failed: ['warning', 'Fallida'],
})

interface Payer {
  personalData?: { name: string; surname: string; email: string }
  subscriptionData?: { stripeCustomer?: string }
}

/** Returns the client behind a customer of the payment service. The page may know only a part of each record. */
export function clientNameAndEmailByStripeCustomer(
  customer: string | null | undefined,
  clients: readonly Payer[],
) {
  const client = customer && clients.find(({ subscriptionData }) => subscriptionData?.stripeCustomer === customer)
  if (!client || !client.personalData) return undefined
  const { name, surname, email } = client.personalData
  return `${properName(`${name} ${surname}`)} (${email})`
}

// Ad pixels of the trainer whose page is shown, who is the first in the list

type Trainers = readonly Partial<Pick<TrainerRow, 'personalData'>>[]

export const fbPixel = ([trainer]: Trainers) => trainer?.personalData?.fbPixel

export const adsPixel = ([trainer]: Trainers) => trainer?.personalData?.adsPixel
