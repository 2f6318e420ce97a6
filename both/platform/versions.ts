import type { Instant, Version } from '@/collections/types'
import { Refusal } from './caller'
import { changesOf } from './edits'
import type { CallMarks } from './protocol'

/** On this refusal a page asks whether to save all the same. */
export const changedMeanwhile = 'Se han guardado otros cambios mientras editabas.'

interface Versioned {
  updatedAt?: Instant
  version?: Version
}

/** What a call leaves on a record that it has changed. */
export const changedBy = ({ at, version }: CallMarks) =>
  ({ updatedAt: at, version: { call: version, at } }) satisfies Versioned

/**
 * What the editor of a record has opened: the same for a page that still waits for the answer as for the server. Where
 * something has written without a mark since, as a process of the version before does, the date has to do.
 */
export const versionOf = ({ updatedAt = '', version }: Versioned = {}): string =>
  (version?.at === updatedAt ? version.call : updatedAt)

/** Pages of the version before know a record by its date alone. */
export function expectOpened(stored: Versioned, opened?: string): void {
  if (opened !== stored.updatedAt) expectUnchanged(versionOf(stored), opened)
}

/**
 * Long texts and plans are saved whole. Their editors say what they have opened, by its version or its text, so that
 * none replaces unasked what somebody else, or another screen of the same person, has saved since.
 */
export function expectUnchanged(stored = '', opened?: string): void {
  if (opened !== undefined && stored !== opened) throw new Refusal(changedMeanwhile, 'changedMeanwhile')
}

/**
 * What a form has changed, where it says what it was filled with: the rest may have been changed elsewhere since, and
 * stays so. A text that was changed there too is not replaced unasked.
 */
export function ownChanges<Written extends object>(
  stored: object, written: Written, known: Partial<Written>,
): Partial<Written> {
  const changes = changesOf(written, known)
  for (const field in changes) {
    const text: unknown = Reflect.get(stored, field)
    if (typeof text === 'string' && text !== written[field]) expectUnchanged(text, String(known[field] || ''))
  }
  return changes
}

/** A list that several people add to and take from is followed one by one. */
export function followEach(typed: string[], before: string[], now: string[]): string[] {
  const kept = typed.filter((each) => now.includes(each) || !before.includes(each))
  return [...new Set([...kept, ...now.filter((each) => !before.includes(each))])]
}
