import { isRecord } from '@/both/platform/selector'

export interface Swap {
  /** The place of the stranger's value, such as "1.session.professionalId". */
  place: string
  value: unknown
}

const isMoment = (text: string) => /^\d{4}-\d\d-\d\dT/.test(text)

/**
 * Returns variants of the caller's value, each with one part of the stranger's where the two differ. `aliases` returns
 * other ids of the stranger.
 */
export function swaps(own: unknown, theirs: unknown, aliases: (text: string) => string[], at: string[] = []): Swap[] {
  if (JSON.stringify(own) === JSON.stringify(theirs)) return []
  const place = at.join('.')
  const inside = (key: string, part: unknown, other: unknown, put: (value: unknown) => unknown) =>
    swaps(part, other, aliases, [...at, key]).map((swap) => ({ ...swap, value: put(swap.value) }))

  if (typeof theirs === 'string') {
    return isMoment(theirs) ? [] : [theirs, ...aliases(theirs)].map((value) => ({ place, value }))
  }
  if (Array.isArray(own) && Array.isArray(theirs)) {
    const each = own.flatMap((part, index) =>
      inside(`${index}`, part, theirs[index], (value) => own.with(index, value)))
    // A list of both finds code that checks only the first entry.
    return each.length && at.length ? [...each, { place: `${place}, at its end`, value: [...own, ...theirs] }] : each
  }
  if (!isRecord(own) || !isRecord(theirs)) return []
  const keyedByIds = Object.keys(theirs).some((key) => !(key in own))
  if (keyedByIds) return [{ place: `${place}, as a key`, value: { ...own, ...theirs } }]
  return Object.keys(own).flatMap((key) => inside(key, own[key], theirs[key], (value) => ({ ...own, [key]: value })))
}
