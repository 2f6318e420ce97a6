import type { TemplateName } from '@/client/platform/templates'

/** The templates of a route: a layout, the screen in its region `content`, and its dialogs in `bodyContent`. */
export interface Drawn {
  layout: Layout
  content: Screen
  bodyContent?: Screen
}

type Layout = Extract<TemplateName, `layout${string}`>
type Screen = Exclude<TemplateName, Layout>

export const renderTemplate = (layout: Layout, content: Screen, bodyContent?: Screen): Drawn =>
  ({ layout, content, bodyContent })

export const renderIn = (layout: Layout) => (content: Screen, dialogs?: Screen) =>
  renderTemplate(layout, content, dialogs)

export const renderPage = renderIn('layoutPages')
export const renderLayoutH = renderIn('layouth')
export const renderLayoutProgram = renderIn('layoutProgram')
export const renderLayoutLibrary = renderIn('layoutLibrary')
