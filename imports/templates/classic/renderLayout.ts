import { addTemplate } from '@/client/platform/templates'
import { renderTemplate } from '@/imports/startup/client/routes.helper'

addTemplate('layout', () => import('./layout.vue'))
addTemplate('offsidebar', () => import('./offsidebar.vue'))

/** A screen in the classic layout. With 'offsidebar' as its dialogs it has the settings panel. */
export const renderLayout = (content: string, dialogs?: string) => renderTemplate('layout', content, dialogs)
