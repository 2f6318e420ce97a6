/** How the tags of a filter combine: all of them, or any. */
export type Combination = 'and' | 'or'

/** Said where nothing is found: what hides it may be a filter that was set long ago. */
export const filterNote = (chosen: readonly string[]): string | undefined =>
  (chosen.length ? `Filtros activos: ${chosen.join(', ')}` : undefined)

/** Whether something with these tags passes the filter; one without tags lets everything through. */
export function hasTags(
  own: readonly string[] | undefined,
  wanted: readonly string[],
  combination: Combination,
): boolean {
  if (!wanted.length) return true
  const has = (tag: string) => own?.includes(tag) ?? false
  return combination === 'or' ? wanted.some(has) : wanted.every(has)
}
