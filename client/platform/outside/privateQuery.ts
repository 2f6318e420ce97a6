import type { LocationQuery, RouteLocationNormalizedLoaded, Router } from 'vue-router'

const text = (value: LocationQuery[string] | undefined) => [value].flat()[0] ?? undefined

/**
 * Takes what a mail's link says of its reader out of the page's address, before a service that this document may load
 * later reads it there. A reload still finds it.
 */
export function takeFromAddress<Name extends string>(
  route: RouteLocationNormalizedLoaded, router: Router, names: readonly Name[],
): Partial<Record<Name, string>> {
  const given = Object.entries(route.query).filter(([name]) => names.some((taken) => taken === name))
  if (!given.length) return (history.state as { taken?: Partial<Record<Name, string>> } | null)?.taken ?? {}
  const taken = Object.fromEntries(given.map(([name, value]) => [name, text(value)])) as Partial<Record<Name, string>>
  const query = Object.fromEntries(Object.entries(route.query).filter(([name]) => !Object.hasOwn(taken, name)))
  void router.replace({ path: route.path, query, state: { taken } })
  return taken
}
