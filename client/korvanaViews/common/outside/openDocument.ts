import { busyAsk } from '@/client/platform/connection/calls'
import { toastError } from '@/client/platform/dialogs/toasts'
import { isPhoneApp } from '@/client/platform/phone/phone'
import { openOutside } from './openOutside'

/**
 * Called when a document's link is pressed. The phone app opens it in the phone's browser, where nobody is signed in,
 * so the address needs a pass.
 */
export async function openDocument(press: Event, docId: string, { download = false } = {}): Promise<void> {
  if (!isPhoneApp()) return
  press.preventDefault()
  try {
    const pass = await busyAsk('documentPass', docId)
    openOutside(`${location.origin}/files/Documents/${docId}?pass=${pass}${download ? '&download=true' : ''}`)
  } catch (error) {
    toastError(error)
  }
}
