import { periodText, planLabel } from '@/both/payments/periods'
import type { StatusLine } from '@/client/korvanaViews/common/people/clientStatus'
import type { ClientSubscription } from '@/collections/clients'
import type { SubscriptionPlan } from '@/collections/payments'
import { formatShortMonth } from '@/imports/startup/client/helpers/template/date-time'

/** Texts of the subscription panel, about a client's plan and the plans that he could have. */

type Held = Partial<ClientSubscription>

const troubles: Partial<Record<string, string>> = {
  issue: 'Pago rechazado',
  incomplete: 'Pago no completado',
  past_due: 'Error en el pago',
  canceled: 'Cancelado',
}

export function statusHelper({ status, cancel_at_period_end, current_period_end, isPaused }: Held): StatusLine {
  if (status === 'active' || status === 'trialing') {
    if (cancel_at_period_end) {
      return { text: `Finaliza ${formatShortMonth(current_period_end)}`, style: 'subscriptionStatus1' }
    }
    if (isPaused) return { text: 'Cobro en pausa', style: 'subscriptionStatus1' }
    return { text: 'Activo', style: 'subscriptionStatusActive' }
  }
  const trouble = status && troubles[status]
  return trouble ? { text: trouble, style: 'subscriptionStatus2' } : { text: status ?? '' }
}

export const priceText = ({ plan_price, plan_frecuency = '1' }: Held): string =>
  `${plan_price} € ${periodText(plan_frecuency, '/ mes')}`

/** Returns the text of an offered plan, even if it is no longer sold. */
export function offerText(plans: readonly SubscriptionPlan[], planId: string): string {
  const plan = plans.findLast(({ id }) => id === planId)
  return plan ? planLabel(plan, 'cada mes') : ''
}

/** Returns the plans on sale as options, without the client's own plan, of which his record has only name and price. */
export function planOfferChange(plans: readonly SubscriptionPlan[], { plan_name, plan_price }: Held) {
  const onSale = plans.filter(({ removed }) => !removed)
  const own = plan_name === 'Invitado'
    ? undefined
    : onSale.findLast(({ name, price }) => name === plan_name && Number(price) === Number(plan_price))
  return onSale
    .filter((plan) => plan !== own)
    .map((plan) => ({ value: plan.id, label: planLabel(plan) }))
}
