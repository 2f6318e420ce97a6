import type { MemberRow } from '@/both/account/rows'
import { refreshTeam } from '@/client/korvanaViews/common/people/trainerContext'
import { call } from '@/client/platform/connection/calls'
import { alertMessage, alertTimed, confirmWhile } from '@/client/platform/dialogs/alerts'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import { formatDate } from '@/imports/startup/client/helpers/template/date-time'
import { shellState } from '@/imports/startup/client/state'
import { teamState } from '../state'

/** Data and actions for a collaborator in the owner's team. */

export const activeClients = ({ calculatedClients: counts }: MemberRow): number =>
  counts.activeClientsPay + counts.activeClientsGuest

export const lastActive = ({ subscriptionData: { lastActivity } }: MemberRow): string =>
  lastActivity ? formatDate(lastActivity) : 'Nunca'

export function showMember(member: MemberRow): Promise<void> {
  teamState.selectedCollaborator = member
  return openDialog('viewCollaboratorModal')
}

export async function removeMember(member: MemberRow): Promise<void> {
  // Only a first check: the server also refuses because of clients that this number leaves out.
  if (activeClients(member)) {
    void refreshTeam().catch(console.warn)
    const text = 'Este colaborador tiene clientes asignados'
    return alertMessage({ title: 'Eliminar colaborador', text, icon: 'error' })
  }
  const question = {
    text: 'Esta accion es irreversible', icon: 'error', confirmText: 'Si, eliminar', danger: true,
  } as const
  // The call fails if this list is outdated: another page has deleted the collaborator, or assigned clients to him.
  if (!await confirmWhile(question, () => call('deleteCollaborator', member._id))) {
    return void refreshTeam().catch(console.warn)
  }
  shellState['team-collaborators'] = shellState['team-collaborators']?.filter(({ _id }) => _id !== member._id)
  await alertTimed({ title: '¡Eliminado!', text: 'El colaborador se ha eliminado correctamente' })
}
