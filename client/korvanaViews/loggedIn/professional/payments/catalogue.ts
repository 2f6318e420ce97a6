import type { MenuEntry } from '@/client/korvanaViews/common/grid/rowMenu'
import { canCopy, copyLink } from '@/client/korvanaViews/common/outside/copyLink'
import { alertMessage, confirm } from '@/client/platform/dialogs/alerts'
import { confirmRemoval } from '@/client/platform/dialogs/removal'

/** What the pages of plans, products and coupons have in common. */

export const linkEntry = (link: string): MenuEntry =>
  ({ text: 'Mostrar link', icon: 'link', run: () => showLink(link) })

async function showLink(link: string): Promise<void> {
  if (!canCopy()) return alertMessage(link)
  const offer = { title: undefined, icon: undefined, text: link, confirmText: 'Copiar link', cancelText: 'OK' }
  if (await confirm(offer)) await copyLink(link)
}

export const removalEntry = (texts: { warning: string; done: string }, remove: () => Promise<unknown>): MenuEntry => ({
  text: 'Eliminar',
  icon: 'trash-can',
  danger: true,
  async run() {
    await confirmRemoval(remove, texts)
  },
})
