/** What begins a Spanish syllable, up to its vowel: "en-tre-na-mien-to". */
const onset = /([bcfgp][lr]|[dt]r|ch|ll|rr|qu|[b-df-hj-np-tv-zñ])(?=[aeiouáéíóúü])/giu

/** Between syllables, and never so that a stump is left. */
const parted = (word: string): string =>
  word.replace(onset, (sound: string, _, at: number) => (at > 2 && at < word.length - 3 ? `\u00AD${sound}` : sound))

/**
 * Lets long words go on below with a hyphen where a day is too narrow for them. Not every browser knows how Spanish
 * words are parted, and shorter ones are better left whole.
 */
export const hyphenated = (text: string): string => text.replace(/\p{L}{9,}/gu, parted)

const abbreviated = (word: string): string =>
  word.replace(/^(\p{L}{4,}?[b-df-hj-np-tv-zñ])(?=[aeiouáéíóúü]).+/iu, '$1.')

/**
 * For a phone's day, as one writes by hand: "Entren. personal". Small words are left out of long names, and else never
 * end a line.
 */
export function shortened(text: string): string {
  const short = text.replace(/\p{L}{10,}/gu, abbreviated)
  return short.replace(/ (de|del|la|el|las|los|con|para|en|a|y) /g, short.length > 16 ? ' ' : ' $1\u00A0')
}
