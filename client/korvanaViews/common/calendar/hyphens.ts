/** Before these a Spanish word can be parted, if a vowel follows: "entre-na-miento". */
const onset = /(?<=\p{L}{2})([bcfgp][lr]|[dt]r|ch|ll|rr|qu|[b-df-hj-np-tv-zñ])(?=[aeiouáéíóúü]\p{L})/giu

/**
 * Lets long words go on below with a hyphen where a day is too narrow for them. Not every browser knows how Spanish
 * words are parted, and shorter ones are better left whole.
 */
export const hyphenated = (text: string): string =>
  text.replace(/\p{L}{9,}/gu, (word) => word.replace(onset, '\u00AD$1'))
