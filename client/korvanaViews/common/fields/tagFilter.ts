/** How the tags of a filter combine: all of them, or any. */
export type Combination = 'and' | 'or'

/** Returns the active filters as a note for an empty list: a forgotten one may hide what somebody looks for. */
export const filterNote = (chosen: readonly string[]): string | undefined =>
  (chosen.length ? `Filtros activos: ${chosen.join(', ')}` : undefined)

/** True if something with the tags `own` passes the filter. Without `wanted` tags everything does. */
export function hasTags(
  own: readonly string[] | undefined,
  wanted: readonly string[],
  combination: Combination,
): boolean {
  if (!wanted.length) return true
  const has = (tag: string) => own?.includes(tag) ?? false
  return combination === 'or' ? wanted.some(has) : wanted.every(has)
}
