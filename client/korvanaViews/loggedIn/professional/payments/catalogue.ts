import type { MenuEntry } from '@/client/korvanaViews/common/grid/rowMenu'
import { showLink } from '@/client/korvanaViews/common/outside/copyLink'
import { confirmRemoval } from '@/client/platform/dialogs/removal'

/** What the pages of plans, products and coupons have in common. */

export const linkEntry = (link: string): MenuEntry =>
  ({ text: 'Mostrar link', icon: 'link', run: () => showLink(link) })

export const removalEntry = (texts: { warning: string; done: string }, remove: () => Promise<unknown>): MenuEntry => ({
  text: 'Eliminar',
  icon: 'trash-can',
  danger: true,
  async run() {
    await confirmRemoval(remove, texts)
  },
})
