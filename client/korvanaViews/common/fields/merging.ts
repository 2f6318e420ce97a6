import { changesOf, isSame } from '@/both/platform/edits'
import { isRecord } from '@/both/platform/selector'

/**
 * Merges a record into a form whose fields are saved together (a three-way merge). Fields that were not edited take
 * over the record's changes, or saving would undo them. Nested records are merged field by field. Returns the values
 * with which the form is compared from now on: for a field that was changed on both sides, still the one before.
 */
export function mergeRecord<Fields extends object>(
  copy: Fields, before: Fields, now: Fields, lists: Lists<Fields> = {},
): Fields {
  const known = { ...now }
  for (const field in now) {
    const [typed, was, is] = [copy[field], before[field], now[field]]
    const merged = lists[field]?.(typed, was, is)
    if (merged) copy[field] = merged
    else if (isRecord(typed) && isRecord(was) && isRecord(is)) known[field] = mergeRecord(typed, was, is)
    else if (isSame(typed, was)) copy[field] = is
    else if (!isSame(typed, is)) known[field] = was
  }
  return known
}

/** Merges a list that may be changed here and elsewhere: `mergeTexts`, or `mergeRows`. */
type Rule<List> = (copy: List, before: List, now: List) => List
type Lists<Fields> = { [Field in keyof Fields]?: Rule<Fields[Field]> }

interface Row {
  key: string
}

const keysOf = (rows: readonly Row[]) => new Set(rows.map(({ key }) => key))

/**
 * Merges a list of rows that may be changed here and elsewhere. Rows that were added or removed elsewhere are added or
 * removed here too, and the form's own changes stay. A row's key stays the same as long as its text.
 */
export function mergeRows<Each extends Row>(copy: Each[], before: readonly Each[], now: readonly Each[]): Each[] {
  if (isSame(copy, before)) return [...now]
  const [here, had, has] = [keysOf(copy), keysOf(before), keysOf(now)]
  const rows = copy.filter(({ key }) => has.has(key) || !had.has(key))
  for (const [at, row] of now.entries()) {
    if (had.has(row.key) || here.has(row.key)) continue
    const previous = rows.findIndex(({ key }) => key === now[at - 1]?.key)
    rows.splice(at && previous < 0 ? rows.length : previous + 1, 0, row)
  }
  return rows
}

/**
 * Returns the changed fields of a person. Names are stored in capitals, and the form gets them too: a field that
 * differs from the saved record would no longer follow it.
 */
export function changesOfPerson<Person extends Names>(copy: Person, stored: Person): Partial<Person> {
  const names: Names = copy
  for (const part of ['name', 'surname'] as const) {
    if (names[part] !== stored[part]) names[part] = names[part].toUpperCase()
  }
  return changesOf(copy, stored)
}

interface Names {
  name: string
  surname: string
}
