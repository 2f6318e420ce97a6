import { Refusal } from './caller'
import { changesOf } from './edits'

/** On this refusal a page asks whether to save all the same. */
export const changedMeanwhile = 'Se han guardado otros cambios mientras editabas.'

/**
 * Long texts and plans are saved whole. Their editors say what they have opened, by its date or its text, so that none
 * replaces unasked what somebody else, or another screen of the same person, has saved since.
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
