import { changesOf, isSame } from '@/both/platform/edits'
import { isRecord } from '@/both/platform/selector'

/**
 * For a form whose fields are saved together: those that were left alone follow the record, or saving would undo what
 * somebody else has changed meanwhile. A field that is itself a record does so part by part. Gives what the form now
 * goes by: of a field that was changed here and there, still what it was before both.
 */
export function followUntouched<Fields extends object>(
  copy: Fields, before: Fields, now: Fields, lists: Lists<Fields> = {},
): Fields {
  const known = { ...now }
  for (const field in now) {
    const [typed, was, is] = [copy[field], before[field], now[field]]
    const merged = lists[field]?.(typed, was, is)
    if (merged) copy[field] = merged
    else if (isRecord(typed) && isRecord(was) && isRecord(is)) known[field] = followUntouched(typed, was, is)
    else if (isSame(typed, was)) copy[field] = is
    else if (!isSame(typed, is)) known[field] = was
  }
  return known
}

/** For lists that may be changed here and elsewhere: `followEach`, or `followRows`. */
type Rule<List> = (copy: List, before: List, now: List) => List
type Lists<Fields> = { [Field in keyof Fields]?: Rule<Fields[Field]> }

interface Row {
  key: string
}

const keysOf = (rows: readonly Row[]) => new Set(rows.map(({ key }) => key))

/**
 * For a list that may be changed here and elsewhere: rows that were added or taken out there are so here too, beside
 * one's own changes. A row keeps its key for as long as it says the same.
 */
export function followRows<Each extends Row>(copy: Each[], before: readonly Each[], now: readonly Each[]): Each[] {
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

/** Names are kept in capitals. In the form too: what differs from the record once it is saved no longer follows it. */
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
