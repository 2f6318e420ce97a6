/** Matches the consonants that begin a Spanish syllable, before its vowel: "en-tre-na-mien-to". */
const onset = /([bcfgp][lr]|[dt]r|ch|ll|rr|qu|[b-df-hj-np-tv-zñ])(?=[aeiouáéíóúü])/giu

/** Inserts soft hyphens between syllables, except near the ends of the word. */
const parted = (word: string): string =>
  word.replace(onset, (sound: string, _, at: number) => (at > 2 && at < word.length - 3 ? `\u00AD${sound}` : sound))

/**
 * Inserts soft hyphens into words of nine letters and more, for days that are too narrow for them. Not every browser
 * can hyphenate Spanish, and shorter words are better left whole.
 */
export const hyphenated = (text: string): string => text.replace(/\p{L}{9,}/gu, parted)

const abbreviated = (word: string): string =>
  word.replace(/^(\p{L}{4,}?[b-df-hj-np-tv-zñ])(?=[aeiouáéíóúü]).+/iu, '$1.')

/**
 * Abbreviates a title for a day on a phone, as in handwriting: "Entren. personal". Small words such as "de" are left
 * out of long titles, and otherwise never end a line.
 */
export function abbreviateTitle(text: string): string {
  const short = text.replace(/\p{L}{10,}/gu, abbreviated)
  return short.replace(/ (de|del|la|el|las|los|con|para|en|a|y) /g, short.length > 16 ? ' ' : ' $1\u00A0')
}
