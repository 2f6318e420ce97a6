import { sameTimeFrom } from '@/both/payments/paidTime'
import { askNow } from '@/client/platform/connection/calls'
import { alertMessage, confirmWhile } from '@/client/platform/dialogs/alerts'
import { busy } from '@/client/platform/dialogs/busy'
import { toastError } from '@/client/platform/dialogs/toasts'
import type { Client } from '@/collections/clients'
import { now } from '@/collections/types'
import { formatLocalTextMonthYear } from '@/imports/startup/client/helpers/template/date-time'
import { creditNote } from '../shared/creditNote'

/** Actions on a paid plan. Each passes on the subscription that was on screen when it was pressed. */

export const delayNote = 'Los cambios en los planes pueden tardar unos segundos en aparecer reflejados'

const tell = (title: string, text: string) =>
  void alertMessage({ title, text: `${text}\n\n${delayNote}`, icon: 'success' })

const subscriptionOf = ({ subscriptionData }: Client) => subscriptionData.stripeSubscription ?? ''

export async function cancelAtPeriodEnd(client: Client): Promise<void> {
  const isDone = await confirmWhile({
    text: `La suscripción terminará al final del periodo${creditNote(client.subscriptionData)}`,
    cancelText: 'No, atras',
    confirmText: 'Si, cancelar renovación',
    danger: true,
  }, () => askNow('stripeCancelSubscription', client._id, subscriptionOf(client)))
  if (isDone) tell('¡Correcto!', 'El plan no se renovará al final del periodo actual.')
}

export const notCancelAtPeriodEnd = (client: Client): Promise<void> =>
  busy(askNow('stripeReactivateSubscription', client._id, subscriptionOf(client)))
    .then(() => tell('¡Genial!', 'El plan se renovará automaticamente al final del periodo actual.'), toastError)

/**
 * Starts the service: all that was paid counts from today. The question names the day of the next payment, because a
 * client who has been training for months would pay nothing for as many more.
 */
export async function initiateService(client: Client): Promise<void> {
  const { status, start_date, current_period_end, cancel_at_period_end } = client.subscriptionData
  const next = status === 'active' && start_date && current_period_end
    ? `. Todo lo que ha pagado cuenta desde hoy: ${cancel_at_period_end ? 'le llega' : 'no se le cobrará'} hasta el ${
      formatLocalTextMonthYear(sameTimeFrom(now(), start_date, current_period_end))}`
    : ''
  let hadBegun = false
  const isDone = await confirmWhile({
    text: `Vas a iniciar el servicio y se actualizará la nueva fecha de pago del cliente${next}`,
    confirmText: 'Si, iniciar',
    denyText: 'Ya había empezado',
  }, (answer) => {
    hadBegun = answer === 'deny'
    return askNow(hadBegun ? 'stripeServiceHadBegun' : 'stripeInitiateService', client._id)
  })
  if (isDone && hadBegun) tell('Genial!', 'El plan consta como iniciado. Sus cobros siguen como estaban.')
  else if (isDone) tell('Genial!', 'El plan se ha iniciado y se ha actualizado la fecha de pago.')
}

export async function changeToGuest(client: Client): Promise<void> {
  const isDone = await confirmWhile({
    text: 'Vas a cancelar la renovacion automática de este plan y pasar el cliente a plan de invitado'
      + creditNote(client.subscriptionData),
    confirmText: 'Si, cambiar',
  }, () => askNow('stripeChangeToGuest', client._id, client.subscriptionData.stripeSubscription))
  if (isDone) tell('Genial!', 'Se ha cambiado a cliente a invitado.')
}

/** Deletes a client's credit that the trainer has given back, so that it does not reduce later payments, too. */
export const creditReturned = (client: Client): Promise<boolean> => confirmWhile({
  text: 'Su saldo a favor ya no se descontará de sus próximos pagos. Confírmalo solo si ya se lo has devuelto.',
  confirmText: 'Sí, devuelto',
  danger: true,
}, () => askNow('stripeCreditReturned', client._id, client.subscriptionData.credit ?? 0))

const unrenewed = '\n\nSu plan no se renueva. Si ha pagado más de lo que cuesta el nuevo, la diferencia queda a su '
  + 'favor para otros pagos: si no va a haber más, devuélvesela tú.'

/** Resolves to true if the plan was changed, or will be once the client has confirmed it. */
export async function changeToOtherPlan(client: Client, planId: string): Promise<boolean> {
  let isUnconfirmed = false
  const isDone = await confirmWhile({
    text: 'Vas a cambiar de plan al cliente. Se emitirá una factura correspondiente y se hará el ajuste al nuevo plan '
      + `por el tiempo no usado del plan anterior.${client.subscriptionData.cancel_at_period_end ? unrenewed : ''}`,
    confirmText: 'Si, cambiar',
  }, async () => {
    ({ isUnconfirmed } = await askNow('stripeChangeToOtherSub', client._id, subscriptionOf(client), planId))
  })
  if (!isDone) return false
  if (!isUnconfirmed) tell('Genial!', 'Se ha cambiado a cliente de plan.')
  else {
    const way = client.personalData.isEmailUnconfirmed
      ? 'Avísale: puede hacerlo desde su app, pero no recibirá ningún email, porque aún no ha confirmado el suyo.'
      : 'Le hemos enviado un email para hacerlo, y también puede desde su app.'
    void alertMessage({
      title: 'Falta que tu cliente lo confirme',
      text: `Su banco le pide que confirme el pago. ${way} El plan cambiará en cuanto lo confirme.`,
      icon: 'info',
    })
  }
  return true
}
