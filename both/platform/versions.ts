import type { Instant, Version } from '@/collections/types'
import { Refusal } from './caller'
import { changesOf, isSame } from './edits'
import type { CallMarks } from './protocol'
import { isRecord } from './selector'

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
export function expectUnchanged(stored = '', opened?: string | null): void {
  if (typeof opened === 'string' && stored !== opened) throw meanwhile()
}

const meanwhile = () => new Refusal(changedMeanwhile, 'changedMeanwhile')

/**
 * What a form has changed, where it says what it was filled with: the rest may have been changed elsewhere since, and
 * stays so. What somebody has written there too is not replaced unasked.
 */
export function ownChanges<Written extends object>(
  stored: object, written: Written, known?: Partial<Written> | null,
): Partial<Written> {
  if (!known) return written
  const changes = changesOf(written, known)
  for (const field in changes) {
    const [present, own, seen] = [Reflect.get(stored, field), written[field], known[field] || ''].map(withoutNulls)
    const isReplaced = holdsText(present) && !isSame(present, own) && !isSame(present, seen)
    if (isReplaced) throw meanwhile()
  }
  return changes
}

/** As publications give it: what is null is missing there, which means the same. */
const withoutNulls = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value ?? null), (_, part: unknown) => part ?? undefined)

/** Also questions and the like. A choice, or a list of tags, is made again in a moment. */
const holdsText = (value: unknown): boolean =>
  typeof value === 'string' || isRecord(value) || (Array.isArray(value) && value.some(isRecord))

/** A list that several people add to and take from is followed one by one. */
export function followEach(typed: string[], before: string[], now: string[]): string[] {
  const kept = typed.filter((each) => now.includes(each) || !before.includes(each))
  return [...new Set([...kept, ...now.filter((each) => !before.includes(each))])]
}
