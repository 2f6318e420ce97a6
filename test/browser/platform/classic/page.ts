import { router } from '@/imports/startup/client/router'
import { renderLayout } from '@/imports/templates/classic/renderLayout'

/** Comes before the page's start, and gives the classic layout the routes that it does not have. */
const route = (name: string, path: string, dialogs?: 'offsidebar') => router.addRoute({
  name,
  path,
  component: { render: () => null },
  meta: { group: 'exposed', ...renderLayout('registerKorvana', dialogs) },
})

route('register', '/classic', 'offsidebar')
route('privacyPolicy', '/classic-bare')
