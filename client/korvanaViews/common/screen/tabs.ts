import type { RouteLocationRaw } from 'vue-router'

/** A tab of a `TabBar`: it shows a pane of the screen, or leads `to` another screen. */
export interface Tab<Name extends string = string> {
  /** The id of the tab's pane, and the value of the bar's model while the tab is active. */
  pane: Name
  text: string
  /** The tab's own id, if it is not named after its pane. `tabPanel` then needs it too. */
  id?: string
  to?: RouteLocationRaw
  /** The name of an icon before the text. */
  icon?: string
  count?: number
  /** True if there is something new behind the tab. */
  news?: boolean
}

/** Connects a pane to its tab: `<div v-show="shown === 'plans'" v-bind="tabPanel('plans')">`. */
export const tabPanel = (pane: string, tabId = `${pane}-tab`) =>
  ({ 'id': pane, 'role': 'tabpanel', 'aria-labelledby': tabId })
