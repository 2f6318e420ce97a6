import { alertMessage, confirm, type Message } from '@/client/platform/dialogs/alerts'
import { toast } from '@/client/platform/dialogs/toasts'

/** True if the page may copy. Browsers do not allow it on a page that was loaded without HTTPS. */
export const canCopy = (): boolean => !!navigator.clipboard

/** Copies a link, or shows it if the browser refuses: the dialog that contained it may be closed by now. */
export const copyLink = (link: string): Promise<void> =>
  navigator.clipboard.writeText(link).then(
    () => toast('Link copiado', { kind: 'success' }),
    () => alertMessage({ text: `Tu navegador no deja copiar el link. Selecciónalo y cópialo tú:\n\n${link}` }),
  )

/** Shows a link below its description, with a button that copies it. */
export async function showLink(link: string, { text, ...about }: Message = {}): Promise<void> {
  const before = text ? `${text}\n\n` : ''
  if (!canCopy()) return alertMessage({ ...about, text: before + link })
  const message = { title: undefined, icon: undefined, ...about, text: before, link }
  const offer = { ...message, confirmText: 'Copiar link', cancelText: 'OK' }
  if (await confirm(offer)) await copyLink(link)
}
