import { alertMessage, confirm, type Message } from '@/client/platform/dialogs/alerts'
import { toast } from '@/client/platform/dialogs/toasts'

/** Browsers let no page copy that came over an open line. */
export const canCopy = (): boolean => !!navigator.clipboard

/** Some refuse it all the same. The link may have stood in a dialog that is closed by now. */
export const copyLink = (link: string): Promise<void> =>
  navigator.clipboard.writeText(link).then(
    () => toast('Link copiado', { kind: 'success' }),
    () => alertMessage({ text: `Tu navegador no deja copiar el link. Selecciónalo y cópialo tú:\n\n${link}` }),
  )

/** Shows a link, under what there is to say of it, with a button that copies it. */
export async function showLink(link: string, { text, ...about }: Message = {}): Promise<void> {
  const before = text ? `${text}\n\n` : ''
  if (!canCopy()) return alertMessage({ ...about, text: before + link })
  const message = { title: undefined, icon: undefined, ...about, text: before, link }
  const offer = { ...message, confirmText: 'Copiar link', cancelText: 'OK' }
  if (await confirm(offer)) await copyLink(link)
}
