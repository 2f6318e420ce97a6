import { leaveLogin } from '../connection/leftLogins'
import { loseFiles, waitingCalls, waitingText } from '../connection/outbox'
import { connection, currentLogin, keepLogin } from '../connection/page'
import { confirm } from '../dialogs/alerts'
import { forgetDrafts, mayForgetDrafts } from '../drafts/unsaved'
import { dropFilesOf, hasFilesOf } from '../files/waiting'
import { hasLoginEnded, userId } from './accounts'

/**
 * Signs out, by whichever menu or link. The account's drafts and photos are deleted from this device, so the person is
 * first asked about them and about pending calls. `confirmed` is called once the person is sure. The page signs out at
 * once, online or offline. If a login ends in any other way, all of this stays on the device until its owner is back.
 */
export async function signOut(confirmed?: () => void): Promise<boolean> {
  const accountId = userId.value
  if (accountId && !(await mayForgetDrafts(accountId) && await mayGoOut(accountId))) return false
  confirmed?.()
  if (accountId) await loseFiles(accountId, await dropFilesOf(accountId))
  const login = currentLogin()
  keepLogin(undefined)
  if (login) leaveLogin(login)
  if (accountId) forgetDrafts(accountId)
  connection.leave()
  hasLoginEnded.value = false
  return true
}

/**
 * Asks before a sign-out with pending changes. Calls are still sent afterwards, and their login stays on the device
 * until then. Photos are lost, since only a page of their owner can upload them.
 */
async function mayGoOut(accountId: string): Promise<boolean> {
  // Read from the device, since another tab may be sending photos, or this page may not have found them yet.
  const losesPhotos = await hasFilesOf(accountId)
  if (!losesPhotos && !waitingCalls.value) return true
  const waiting = losesPhotos
    ? 'Las fotos que faltan por subir se perderán. Lo demás saldrá'
    : `Tienes ${waitingText.value}. Todo saldrá`
  return confirm({
    title: '¿Cerrar sesión?',
    text: `${waiting} de este dispositivo en cuanto sea posible, y aquí nadie más lo verá. `
      + 'Hasta entonces tu acceso queda guardado en él.',
    cancelText: 'No cerrar',
    confirmText: 'Cerrar sesión',
    danger: losesPhotos,
  })
}
