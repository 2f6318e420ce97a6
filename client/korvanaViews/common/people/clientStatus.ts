import type { ClientSubscription } from '@/collections/clients'
import type { Instant } from '@/collections/types'
import { formatShortMonth } from '@/imports/startup/client/helpers/template/date-time'

/** A line of text that tells a trainer the status of a client's plan. Each status has one or two. */
export interface StatusLine {
  text: string
  /** The class that colours the line. An unknown status has none, and is shown as it is. */
  style?:
    | 'subscriptionStatusActive'
    | 'subscriptionStatusGuest'
    /** Not started yet, or ending. */
    | 'subscriptionStatus1'
    /** Ended, or in trouble with the payment. */
    | 'subscriptionStatus2'
    | 'subscriptionStatus4'
    | 'archiveStatus'
  /** The action of a press on the line: opening the client's information, or archiving the client. */
  leadsTo?: 'information' | 'archive'
}

const toStart: StatusLine = { text: 'Pendiente de inicio', style: 'subscriptionStatus1', leadsTo: 'information' }
const toArchive: StatusLine = { text: 'Archivar', style: 'archiveStatus', leadsTo: 'archive' }

const inTrouble: Partial<Record<string, StatusLine[]>> = {
  issue: [{ text: 'Pago rechazado', style: 'subscriptionStatus2' }],
  incomplete: [{ text: 'Pago no completado', style: 'subscriptionStatus2' }],
  canceled: [{ text: 'Cancelado', style: 'subscriptionStatus2' }],
  past_due: [
    { text: 'Error en el pago', style: 'subscriptionStatus2' },
    { text: 'Nuevo intento en curso', style: 'subscriptionStatus4' },
  ],
}

export function clientStatus(plan: Partial<ClientSubscription>, at: Instant): StatusLine[] {
  const { status, current_period_end: end } = plan
  const lastDay = end ? formatShortMonth(end) : ''
  const start = plan.planActive ? [] : [toStart]
  const leaving = plan.archived ? [] : [toArchive]

  if (status === 'activeGuest') {
    const lines = plan.waitingForOfferedPlan ? ['Invitado', 'Plan de pago enviado'] : ['Invitado']
    return lines.map((text) => ({ text, style: 'subscriptionStatusGuest' }))
  }
  if (status === 'active' || status === 'trialing' || status === 'canceled') {
    const isCanceled = status === 'canceled'
    if (plan.cancel_at_period_end) {
      if (end && end < at) return [{ text: `Finalizado el ${lastDay}`, style: 'subscriptionStatus2' }, ...leaving]
      const ending: StatusLine = {
        text: `${isCanceled ? 'Cancelado con fin' : 'Finaliza'} ${lastDay}`.trim(),
        style: 'subscriptionStatus1',
      }
      return isCanceled ? [ending] : [ending, ...start]
    }
    if (!isCanceled) return [{ text: 'Activo', style: 'subscriptionStatusActive' }, ...start]
  }
  return inTrouble[status ?? ''] ?? (status ? [{ text: status }] : [])
}
