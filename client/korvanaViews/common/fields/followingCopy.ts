import { shallowReactive, watch } from 'vue'

/**
 * A form's own copy of plain fields that are saved together. Those that were left alone follow the record, or saving
 * would undo what somebody else has changed meanwhile.
 */
export function followingCopy<Fields extends object>(stored: () => Fields): Fields {
  const copy: Fields = shallowReactive(stored())
  watch(stored, (now, before) => followUntouched(copy, before, now))
  return copy
}

export function followUntouched<Fields extends object>(copy: Fields, before: Fields, now: Fields): void {
  for (const field in now) if (copy[field] === before[field]) copy[field] = now[field]
}

/** Only these are sent, or what others have saved while this page had no line would be undone. */
export function changesOf<Fields extends object>(copy: Fields, stored: Fields): Partial<Fields> {
  const changes: Partial<Fields> = {}
  for (const field in copy) if (copy[field] !== stored[field]) changes[field] = copy[field]
  return changes
}

/** A list that several people add to and take from is followed one by one. */
export function followEach(typed: string[], before: string[], now: string[]): string[] {
  const kept = typed.filter((each) => now.includes(each) || !before.includes(each))
  return [...new Set([...kept, ...now.filter((each) => !before.includes(each))])]
}
