import type { RouteLocationRaw } from 'vue-router'

/** A tab of a `TabBar`: it shows a pane of the screen, or leads `to` another screen. */
export interface Tab<Name extends string = string> {
  /** What the bar's model holds while the tab is the active one, and the id of its pane. */
  pane: Name
  text: string
  /** Of the tab itself, where it is not named after its pane. `tabPanel` is then given it too. */
  id?: string
  to?: RouteLocationRaw
  /** The name of an icon before the text. */
  icon?: string
  count?: number
  /** There is something new behind the tab. */
  news?: boolean
}

/** Ties a pane to its tab: `<div v-show="shown === 'plans'" v-bind="tabPanel('plans')">`. */
export const tabPanel = (pane: string, tabId = `${pane}-tab`) =>
  ({ 'id': pane, 'role': 'tabpanel', 'aria-labelledby': tabId })
