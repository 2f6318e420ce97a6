import { leaveLogin } from '../connection/leftLogins'
import { loseFiles, waitingCalls, waitingText } from '../connection/outbox'
import { connection, currentLogin, keepLogin } from '../connection/page'
import { confirm } from '../dialogs/alerts'
import { forgetDrafts, mayForgetDrafts } from '../drafts/unsaved'
import { dropFilesOf, hasFilesOf } from '../files/waiting'
import { hasLoginEnded, userId } from './accounts'

/**
 * The one way out of an account, by a menu as by a link. Nothing of it stays on this device, so whatever waits here is
 * asked about first; `confirmed` runs once the person is sure. This page forgets the account at once, online or
 * offline. A login that ends in any other way takes nothing with it: what waits is there when its owner is back.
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

/** Calls still go out, and keep the login on the device until then; the bytes of a photo need its owner's page. */
async function mayGoOut(accountId: string): Promise<boolean> {
  // Also those that this page has only just found here, or another tab is sending.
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
