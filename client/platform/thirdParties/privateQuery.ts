import type { RouteLocationNormalizedLoaded, Router } from 'vue-router'

type Taken<Name extends string> = Partial<Record<Name, string>>

/** Replaces a private part of the path in the address. */
const nothing = '-'

/** Returns a parameter of the link that led here, even if it was removed from the address. */
export function saidByLink({ params, query }: RouteLocationNormalizedLoaded, name: string): string | undefined {
  const { taken } = (history.state ?? {}) as { taken?: Taken<string> }
  return taken?.[name] ?? [params[name] ?? query[name]].flat()[0] ?? undefined
}

/**
 * Removes private parameters of a mailed link, such as a name or a token, from the page's address, and returns them.
 * Otherwise a third-party script in this document or the next one could read them. A reload still finds them.
 */
export function takeFromAddress<Name extends string>(
  route: RouteLocationNormalizedLoaded, router: Router, names: readonly Name[],
): Taken<Name> {
  const said = names.map((name) => [name, saidByLink(route, name)] as const).filter(([, value]) => value !== undefined)
  const taken = Object.fromEntries(said) as Taken<Name>
  if (!said.length) return taken

  const page = route.name
  // For each step of a form, since each has its own entry in the history.
  const stop = router.afterEach((to) => {
    if (to.name === page) history.replaceState({ ...history.state, taken }, '')
    else stop()
  })
  const inPath = names.filter((name) => name in route.params).map((name) => [name, nothing])
  void router.replace({
    // A path without private parts stays as it was written.
    ...inPath.length ? { params: Object.fromEntries(inPath) } : { path: route.path },
    query: Object.fromEntries(Object.entries(route.query).filter(([name]) => !Object.hasOwn(taken, name))),
    hash: route.hash,
  })
  return taken
}
