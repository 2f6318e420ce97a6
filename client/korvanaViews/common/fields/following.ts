import { changesOf, isSame } from '@/both/platform/edits'
import { isRecord } from '@/both/platform/selector'

/**
 * For a form whose fields are saved together: those that were left alone follow the record, or saving would undo what
 * somebody else has changed meanwhile. A field that is itself a record does so part by part.
 */
export function followUntouched<Fields extends object>(copy: Fields, before: Fields, now: Fields): void {
  for (const field in now) {
    const [typed, was, is] = [copy[field], before[field], now[field]]
    if (isRecord(typed) && isRecord(was) && isRecord(is)) followUntouched(typed, was, is)
    else if (isSame(typed, was)) copy[field] = is
  }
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
