import { isWebLink } from '@/both/rules'
import { toast } from '@/client/platform/dialogs/toasts'

/** Opens a stored address in a new tab, or in the phone's browser. Anything but a page of the web is refused. */
export function openOutside(address: string | false | undefined): void {
  const link = (address || '').trim()
  if (isWebLink(link)) window.open(link, '_blank', 'noopener,noreferrer')
  else toast('Este enlace no es una dirección web válida.', { kind: 'error' })
}
