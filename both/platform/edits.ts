import { isRecord } from './selector'

/** Diff and patch. Edits turn one version of a document into the next, so that only the changes have to be sent. */

type Place = (string | number)[]

export type Edit =
  | [kind: 'put', place: Place, value: unknown]
  | [kind: 'remove', place: Place]
  | [kind: 'splice', place: Place, start: number, count: number, elements: unknown[]]

const own = (record: Record<string, unknown>, key: string) => (Object.hasOwn(record, key) ? record[key] : undefined)
const keysOf = (a: object, b: object) => [...Object.keys(a), ...Object.keys(b).filter((key) => !Object.hasOwn(a, key))]

/** True if both values are equal at every depth. */
export function isSame(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (Array.isArray(a) && Array.isArray(b)) return a.length === b.length && a.every((one, at) => isSame(one, b[at]))
  return isRecord(a) && isRecord(b) && keysOf(a, b).every((key) => isSame(own(a, key), own(b, key)))
}

/** Returns the fields that differ. Only these are sent or saved, or newer changes by others would be undone. */
export function changesOf<Fields extends object>(copy: Fields, stored: Partial<Fields>): Partial<Fields> {
  const changes: Partial<Fields> = {}
  for (const field in copy) if (!isSame(copy[field], stored[field])) changes[field] = copy[field]
  return changes
}

export function editsBetween(before: unknown, after: unknown, place: Place = []): Edit[] {
  if (Array.isArray(before) && Array.isArray(after)) return editsOfList(before, after, place)
  if (!isRecord(before) || !isRecord(after)) return before === after ? [] : [['put', place, after]]
  return keysOf(before, after).flatMap((key): Edit[] => {
    const [was, is] = [own(before, key), own(after, key)]
    if (was === is) return []
    return is === undefined ? [['remove', [...place, key]]] : editsBetween(was, is, [...place, key])
  })
}

/** Compares lists. The common end stays, elements before it are changed in pairs, and the rest is added or removed. */
function editsOfList(before: unknown[], after: unknown[], place: Place): Edit[] {
  const shorter = Math.min(before.length, after.length)
  let tail = 0
  while (tail < shorter && isSame(before.at(-1 - tail), after.at(-1 - tail))) tail++
  const paired = shorter - tail
  const edits = before.slice(0, paired)
    .flatMap((was, at) => (isSame(was, after[at]) ? [] : editsBetween(was, after[at], [...place, at])))
  if (before.length === after.length) return edits
  return [...edits, ['splice', place, paired, before.length - shorter, after.slice(paired, after.length - tail)]]
}

/** Returns the next version of a document. The given one stays as it is, and both share what the edits do not touch. */
export function applyEdits<T>(document: T, edits: Edit[]): T {
  const copies = new Set<unknown[]>()
  return edits.reduce<unknown>((value, edit) => withEdit(value, edit, 0, copies), document) as T
}

/** Applies one edit. `copies` holds the lists that earlier edits copied, so that a long one is copied only once. */
function withEdit(value: unknown, edit: Edit, depth: number, copies: Set<unknown[]>): unknown {
  const key = edit[1][depth]
  const list: unknown[] = Array.isArray(value) ? value : []
  if (key === undefined) {
    if (edit[0] !== 'splice') return edit[2]
    const [, , start, count, elements] = edit
    return [...list.slice(0, start), ...elements, ...list.slice(start + count)]
  }
  if (typeof key === 'number') {
    const copy = copies.has(list) ? list : [...list]
    copies.add(copy)
    if (key < copy.length) copy[key] = withEdit(copy[key], edit, depth + 1, copies)
    return copy
  }
  const record = isRecord(value) ? value : {}
  const changed = { ...record, [key]: withEdit(own(record, key), edit, depth + 1, copies) }
  if (changed[key] === undefined) delete changed[key]
  return changed
}

/**
 * Structural sharing: returns `next` with the same records and lists as in `known`, where they are equal. Components
 * that show these are not rendered again.
 */
export function sharing<T>(known: unknown, next: T): T {
  if (known === next) return next
  if (Array.isArray(known) && Array.isArray(next)) {
    // An element that was only moved is the same object already.
    const had = new Set<unknown>(known)
    const list = next.map((one: unknown, at) => (had.has(one) ? one : sharing(known[at], one)))
    const equals = (other: unknown[]) => other.length === list.length && list.every((one, at) => one === other[at])
    return ([known, next].find(equals) ?? list) as T
  }
  if (!isRecord(known) || !isRecord(next)) return next
  const entries = Object.entries(next).map(([key, value]) => [key, sharing(own(known, key), value)] as const)
  const equals = (other: Record<string, unknown>) => Object.keys(other).length === entries.length
    && entries.every(([key, value]) => Object.hasOwn(other, key) && other[key] === value)
  return ([known, next].find(equals) ?? Object.fromEntries(entries)) as T
}
