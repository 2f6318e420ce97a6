import type { RouteLocationRaw } from 'vue-router'

/** An entry of a menu, which leads to a screen or a file, or runs an action. */
export interface MenuEntry {
  text: string
  /** The name of the icon, such as "box-archive". */
  icon?: string
  /** True for an action that removes something. */
  danger?: boolean
  to?: RouteLocationRaw
  /** An address that opens in a new tab. */
  href?: string
  /** Called when the link is pressed, and may open it in another way. */
  onFollow?(press: Event): unknown
  run?(): unknown
}
