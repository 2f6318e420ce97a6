import { hasRole, signOut } from '@/client/platform/accounts/accounts'
import { waitingCalls, waitingText } from '@/client/platform/connection/outbox'
import { confirm } from '@/client/platform/dialogs/alerts'
import { mayForgetDrafts } from '@/client/platform/drafts/unsaved'
import { waitingFiles } from '@/client/platform/files/waiting'
import { shellState } from '@/imports/startup/client/state'

const roles = ['professional', 'collaborator', 'client'] as const

/** The way out, for everybody. The login page of the role follows, unless the person is to stay on the page. */
export async function leave(stays = false): Promise<void> {
  if (!await mayForgetDrafts() || (waitingCalls.value && !await mayGoOut())) return
  if (!stays) shellState.rol = roles.find(hasRole)
  signOut()
}

/** The bytes of a photo need its owner's login. */
const mayGoOut = () => confirm({
  title: '¿Cerrar sesión?',
  text: `Tienes ${waitingText.value}. ${
    waitingFiles.size ? 'Las fotos que faltan por subir se perderán. Lo demás saldrá' : 'Saldrá'
  } de este dispositivo en cuanto haya conexión, y aquí nadie más lo verá.`,
  cancelText: 'Seguir aquí',
  confirmText: 'Cerrar sesión',
  danger: waitingFiles.size > 0,
})
