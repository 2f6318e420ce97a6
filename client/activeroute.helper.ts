import { awaited } from '@/client/platform/templates'
import { router } from '@/imports/startup/client/router'
import { paths, type RouteName } from '@/imports/startup/client/routes'

/** Helpers for links and menus. Those about the active route are reactive. */

interface Wanted {
  name?: string
  /** A pattern that is looked for in the current route's name. */
  regex?: string
  /** True to count a screen as the current one while it is still loading. */
  ahead?: boolean
}

export function isActiveRouteBoolean({ name, regex = '', ahead = false }: Wanted): boolean {
  const current = String((ahead && awaited.value?.name) || (router.currentRoute.value.name ?? ''))
  return name ? current === name : new RegExp(regex).test(current)
}

export const isActiveRoute = ({ className = 'active', ...wanted }: Wanted & { className?: string }): string =>
  isActiveRouteBoolean(wanted) ? className : ''

function path(name: RouteName, params: Record<string, string> = {}): string {
  const filled = paths[name]!.replace(/:(\w+)/g, (segment, param: string) =>
    params[param] === undefined ? segment : encodeURIComponent(params[param]))
  return filled.replace(/(?<=.)\/$/, '')
}

export const pathFor = (name: RouteName) => path(name)
export const pathForWithParams = (name: RouteName, param: string, value: string) => path(name, { [param]: value })
export const pathForWithQueryParams = (name: RouteName, param: string, value: string) =>
  `${path(name)}?${encodeURIComponent(param)}=${encodeURIComponent(value)}`
