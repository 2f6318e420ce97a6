import type { RouteLocationNormalizedLoaded, Router } from 'vue-router'

type Taken<Name extends string> = Partial<Record<Name, string>>

/** Stands in the address where the path has held something private. */
const nothing = '-'

/** What the link that led here has said: in the address, or before that was taken out of it. */
export function saidByLink({ params, query }: RouteLocationNormalizedLoaded, name: string): string | undefined {
  const { taken } = (history.state ?? {}) as { taken?: Taken<string> }
  return taken?.[name] ?? [params[name] ?? query[name]].flat()[0] ?? undefined
}

/**
 * Takes what a mail's link says of its readers, or lets them in by, out of the page's address, before a service that
 * this document or the next one may load reads it there. A reload still finds it.
 */
export function takeFromAddress<Name extends string>(
  route: RouteLocationNormalizedLoaded, router: Router, names: readonly Name[],
): Taken<Name> {
  const said = names.map((name) => [name, saidByLink(route, name)] as const).filter(([, value]) => value !== undefined)
  const taken = Object.fromEntries(said) as Taken<Name>
  if (!said.length) return taken

  const page = route.name
  // Each step of a form has an entry of its own in the history.
  const stop = router.afterEach((to) => {
    if (to.name === page) history.replaceState({ ...history.state, taken }, '')
    else stop()
  })
  const inPath = names.filter((name) => name in route.params).map((name) => [name, nothing])
  void router.replace({
    // Otherwise the path stays as it was written.
    ...inPath.length ? { params: Object.fromEntries(inPath) } : { path: route.path },
    query: Object.fromEntries(Object.entries(route.query).filter(([name]) => !Object.hasOwn(taken, name))),
    hash: route.hash,
  })
  return taken
}
