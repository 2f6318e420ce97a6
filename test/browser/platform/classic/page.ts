import { router } from '@/imports/startup/client/router'
import { renderLayout } from '@/imports/templates/classic/renderLayout'

/** Adds routes in the classic layout, which has none. Imported before the page starts. */
const route = (name: string, path: string, dialogs?: 'offsidebar') => router.addRoute({
  name,
  path,
  component: { render: () => null },
  meta: { group: 'exposed', ...renderLayout('registerKorvana', dialogs) },
})

route('register', '/classic', 'offsidebar')
route('privacyPolicy', '/classic-bare')
