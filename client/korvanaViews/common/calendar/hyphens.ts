/** What begins a Spanish syllable, up to its vowel: "en-tre-na-mien-to". */
const onset = /([bcfgp][lr]|[dt]r|ch|ll|rr|qu|[b-df-hj-np-tv-zñ])(?=[aeiouáéíóúü])/giu

/** Between syllables, and never so that a stump is left. */
const parted = (word: string): string =>
  word.replace(onset, (sound: string, _, at: number) => (at > 2 && at < word.length - 3 ? `\u00AD${sound}` : sound))

/**
 * Lets long words go on below with a hyphen where a day is too narrow for them. Not every browser knows how Spanish
 * words are parted, and shorter ones are better left whole. Small words never end a line.
 */
export const hyphenated = (text: string): string =>
  text.replace(/\p{L}{9,}/gu, parted).replace(/ (de|del|la|el|las|los|con|para|en|a|y) /g, ' $1\u00A0')
