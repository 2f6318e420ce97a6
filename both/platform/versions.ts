import type { Instant, Version } from '@/collections/types'
import { Refusal } from './caller'
import { changesOf, isSame } from './edits'
import type { CallMarks } from './protocol'
import { isRecord } from './selector'

/** The refusal after which a page asks whether to save all the same. */
export const changedMeanwhile = 'Se han guardado otros cambios mientras editabas.'

interface Versioned {
  updatedAt?: Instant
  version?: Version
}

/** Returns the fields by which a record shows which call has changed it last. */
export const changedBy = ({ at, version }: CallMarks) =>
  ({ updatedAt: at, version: { call: version, at } }) satisfies Versioned

/**
 * Returns the version of a record, the same on a page that still waits for the answer as on the server. If something
 * has changed the record without a mark since, as a process of the previous version does, the date is used.
 */
export const versionOf = ({ updatedAt = '', version }: Versioned = {}): string =>
  (version?.at === updatedAt ? version.call : updatedAt)

/** Refuses to overwrite a record that changed after it was `opened`. Pages of the previous version send its date. */
export function expectOpened(stored: Versioned, opened?: string): void {
  if (opened !== stored.updatedAt) expectUnchanged(versionOf(stored), opened)
}

/**
 * Refuses to overwrite a text or record that changed after it was `opened`, by somebody else or on another screen of
 * the same person. Long texts and plans are saved whole, so their editors send the text or version that they opened.
 */
export function expectUnchanged(stored = '', opened?: string | null): void {
  if (typeof opened === 'string' && stored !== opened) throw meanwhile()
}

const meanwhile = () => new Refusal(changedMeanwhile, 'changedMeanwhile')

/**
 * Returns the fields that a form has changed since it was opened with `known`. The others stay as they are, since they
 * may have been changed elsewhere. Refuses to overwrite a text that somebody else has changed too.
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

/** Returns a value as publications send it: without nulls, which mean the same as missing fields. */
const withoutNulls = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value ?? null), (_, part: unknown) => part ?? undefined)

/** True for texts, and for records that hold them. A tick or a list of tags is quickly made again. */
const holdsText = (value: unknown): boolean =>
  typeof value === 'string' || isRecord(value) || (Array.isArray(value) && value.some(isRecord))

/** Updates a list in a form entry by entry when the record changes: several people add to it and remove from it. */
export function mergeTexts(typed: string[], before: string[], now: string[]): string[] {
  const kept = typed.filter((each) => now.includes(each) || !before.includes(each))
  return [...new Set([...kept, ...now.filter((each) => !before.includes(each))])]
}
