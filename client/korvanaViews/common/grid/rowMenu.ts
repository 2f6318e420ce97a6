import type { RouteLocationRaw } from 'vue-router'

/** One thing that can be done with a row: it leads to a screen or a file, or does something. */
export interface MenuEntry {
  text: string
  /** The name of the icon, such as "box-archive". */
  icon?: string
  /** Marks a step that takes something away. */
  danger?: boolean
  to?: RouteLocationRaw
  /** Opens beside the page. */
  href?: string
  /** Hears the press on its link, and may take it over. */
  onFollow?(press: Event): unknown
  run?(): unknown
}
