import type { ClientRow } from '@/both/clients/rows'
import { isRenewed } from '@/both/payments/renewal'
import { useTrainer } from '@/client/korvanaViews/common/people/trainerContext'
import { creditNote } from '@/client/korvanaViews/loggedIn/payments/shared/creditNote'
import { fullName } from '@/client/platform/accounts/people'
import { askNow, busyCall, call } from '@/client/platform/connection/calls'
import { alertTimed, confirmWhile } from '@/client/platform/dialogs/alerts'
import { toastError, toastSuccess } from '@/client/platform/dialogs/toasts'
import { forgetDraftsAbout } from '@/client/platform/drafts/unsaved'
import { formatLocalTextMonthYear } from '@/imports/startup/client/helpers/template/date-time'
import { isAwaiting } from '../shared/clientGroups'

/** A trainer's actions for a client in the list. They move the client to another tab, and a message names it. */

async function move(client: ClientRow, moving: Promise<unknown>, place: string): Promise<void> {
  try {
    await moving
    toastSuccess(`${fullName(client)} pasa a ${place}`)
  } catch (error) {
    toastError(error)
  }
}

export async function archive(client: ClientRow): Promise<void> {
  if (isRenewed(client.subscriptionData) && !await endRenewal(client)) return
  await move(client, busyCall('archiveClient', client._id), 'Archivados')
}

function endRenewal({ _id, subscriptionData }: ClientRow): Promise<boolean> {
  const { stripeSubscription = '', current_period_end } = subscriptionData
  return confirmWhile({
    text: `Su plan se renueva el ${formatLocalTextMonthYear(current_period_end)}. Si archivas a este cliente, ya no se `
      + `renovará y no se le volverá a cobrar.${creditNote(subscriptionData)}`,
    cancelText: 'No, atras',
    confirmText: 'Sí, archivar',
    danger: true,
  }, () => askNow('stripeCancelSubscription', _id, stripeSubscription))
}

export const reactivate = (client: ClientRow) => move(
  client, busyCall('reactivateClient', client._id),
  isAwaiting(client) ? 'Pendientes de asignar' : 'tus clientes actuales',
)

export const unassign = (client: ClientRow) => move(client, busyCall('desassign', client._id), 'Pendientes de asignar')

/** Returns a note on where else the client's data may be. Only the trainer himself can recognise and delete it. */
function remainingCopies({ documents }: ClientRow): string {
  const { landingInfo, personalData } = useTrainer().manager.value ?? {}
  const places = [
    documents?.length && 'los documentos que le diste',
    Object.values(landingInfo?.transformations ?? {}).some(Boolean) && 'las fotos de tu página pública',
    personalData?.activeCampaign?.URL && 'ActiveCampaign',
  ].filter((place) => typeof place === 'string')
  return places.length ? `\n\nLo que haya suyo en ${new Intl.ListFormat('es').format(places)}, quítalo tú.` : ''
}

export async function remove(client: ClientRow): Promise<void> {
  const question = {
    text: `Esta accion es irreversible${remainingCopies(client)}${creditNote(client.subscriptionData)}`,
    icon: 'error',
    confirmText: 'Si, eliminar',
    danger: true,
  } as const
  if (!await confirmWhile(question, () => call('deleteClient', client._id))) return
  forgetDraftsAbout(client._id)
  await alertTimed({ title: '¡Eliminado!', text: 'El cliente se ha eliminado correctamente' })
}
