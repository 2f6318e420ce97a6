import type { MenuEntry } from '@/client/korvanaViews/common/grid/rowMenu'
import { showLink } from '@/client/korvanaViews/common/outside/copyLink'
import { ownTrainer } from '@/client/platform/accounts/people'
import { confirmRemoval } from '@/client/platform/dialogs/removal'

/** Menu entries that the screens of plans, products and coupons share. */

export const linkEntry = (link: string): MenuEntry =>
  ({ text: 'Mostrar link', icon: 'link', run: () => showLink(link) })

/** True if the public page offers this plan or product. Its price column stays until the trainer removes it. */
const isOnPage = (id: string) => (ownTrainer.value?.landingInfo?.pricing || []).some(({ plan }) => plan.id === id)
const stillOnPage = 'Está en los precios de tu página web: quítalo también de allí.'

export const removalEntry = (
  { warning, done }: { warning: string; done: string }, id: string, remove: () => Promise<unknown>,
): MenuEntry => ({
  text: 'Eliminar',
  icon: 'trash-can',
  danger: true,
  async run() {
    await confirmRemoval(remove, { warning: isOnPage(id) ? `${warning}\n\n${stillOnPage}` : warning, done })
  },
})
