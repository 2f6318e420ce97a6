import { shallowReactive, watch } from 'vue'
import { isSame } from '@/both/edits'
import { isRecord } from '@/both/selector'

/**
 * A form's own copy of plain fields that are saved together. Those that were left alone follow the record, or saving
 * would undo what somebody else has changed meanwhile.
 */
export function followingCopy<Fields extends object>(stored: () => Fields): Fields {
  const copy: Fields = shallowReactive(stored())
  watch(stored, (now, before) => followUntouched(copy, before, now))
  return copy
}

/** What a person has left alone takes its new form, also within a field that is itself a record. */
export function followUntouched<Fields extends object>(copy: Fields, before: Fields, now: Fields): void {
  for (const field in now) {
    const [typed, was, is] = [copy[field], before[field], now[field]]
    if (isRecord(typed) && isRecord(was) && isRecord(is)) followUntouched(typed, was, is)
    else if (isSame(typed, was)) copy[field] = is
  }
}

/** Only these are sent, or what others have saved while this page had no line would be undone. */
export function changesOf<Fields extends object>(copy: Fields, stored: Fields): Partial<Fields> {
  const changes: Partial<Fields> = {}
  for (const field in copy) if (!isSame(copy[field], stored[field])) changes[field] = copy[field]
  return changes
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
