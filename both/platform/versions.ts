import { Refusal } from './caller'

/** On this refusal a page asks whether to save all the same. */
export const changedMeanwhile = 'Se han guardado otros cambios mientras editabas.'

/**
 * Long texts and plans are saved whole. Their editors say what they have opened, by its date or its text, so that none
 * replaces unasked what somebody else, or another screen of the same person, has saved since.
 */
export function expectUnchanged(stored = '', opened?: string): void {
  if (opened !== undefined && stored !== opened) throw new Refusal(changedMeanwhile)
}

/** A list that several people add to and take from is followed one by one. */
export function followEach(typed: string[], before: string[], now: string[]): string[] {
  const kept = typed.filter((each) => now.includes(each) || !before.includes(each))
  return [...new Set([...kept, ...now.filter((each) => !before.includes(each))])]
}
