import { addTemplates } from '@/client/platform/templates'
import { renderIn } from '@/imports/startup/client/routes.helper'

const classic = addTemplates({
  layout: () => import('./layout.vue'),
  offsidebar: () => import('./offsidebar.vue'),
})

declare module '@/client/platform/templates' {
  interface Templates extends Known<typeof classic> {}
}

/** Renders a screen in the classic layout. With 'offsidebar' as its dialogs, it has the settings panel. */
export const renderLayout = renderIn('layout')
