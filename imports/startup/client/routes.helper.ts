/** What a route draws: a layout with the screen in its region `content` and the screen's dialogs in `bodyContent`. */
export interface Drawn {
  layout: Layout
  content: string
  bodyContent?: string
}

export type Layout = 'layoutPages' | 'layouth' | 'layoutProgram' | 'layoutLibrary' | 'layout'

export const renderTemplate = (layout: Layout, content: string, bodyContent?: string): Drawn =>
  ({ layout, content, bodyContent })

export const renderPage = (content: string, dialogs?: string) => renderTemplate('layoutPages', content, dialogs)
export const renderLayoutH = (content: string, dialogs?: string) => renderTemplate('layouth', content, dialogs)
export const renderLayoutProgram = (content: string, dialogs?: string) =>
  renderTemplate('layoutProgram', content, dialogs)
export const renderLayoutLibrary = (content: string, dialogs?: string) =>
  renderTemplate('layoutLibrary', content, dialogs)
