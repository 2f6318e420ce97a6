import { isWebLink } from '@/both/rules'
import { toast } from '@/client/platform/dialogs/toasts'
import { isPhoneApp } from '@/client/platform/phone/phone'

/** Opens a stored address in a new tab, or in the phone's browser. Only addresses of web pages are accepted. */
export function openOutside(address: string | false | undefined): void {
  const link = (address || '').trim()
  if (!isWebLink(link)) return toast('Este enlace no lleva a ninguna página web.', { kind: 'error' })
  const tab = window.open(link, '_blank')
  if (tab) tab.opener = null
  // Safari opens a tab only during the press, not after the server has answered with the address.
  else if (!isPhoneApp()) location.assign(link)
}
