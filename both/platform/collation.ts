/**
 * Normalises texts for searching and sorting. Databases differ in their collations, so the rules are written here, as
 * patterns that mean the same in JavaScript and SQL. Names are stored in both forms, so a new rule needs new columns.
 */

/** A replacement that is made everywhere in a text. */
export type Step = readonly [pattern: string, replacement: string]

/** All capital letters without accents that have a small form: Latin, Greek and Cyrillic. */
export const capitals = Array.from({ length: 0x530 }, (_, code) => String.fromCharCode(code))
  .filter((letter) => letter.toLowerCase() !== letter && letter.normalize('NFD') === letter)

const withoutAccents: Step = ['[\\u0300-\\u036f]', '']

export const searchSteps: Step[] = [withoutAccents]

export const orderSteps: Step[] = [
  // The "ñ" is a letter of its own, after every "n".
  ['n\\u0303', 'nÿ'],
  withoutAccents,
  // Punctuation only separates words: "¡Vamos!" is sorted under V.
  ['[^a-z0-9.,\\u00df-\\u1fff\\u3040-\\ud7a3]+', ' '],
  ['^[ .,]+| $', ''],
  // Numbers get the same length, so that "Día 2" comes before "Día 10".
  ['([0-9]+)', '000000000$1'],
  ['0*([0-9]{10,})', '$1'],
]

const capital = new RegExp(`[${capitals.join('')}]`, 'g')

function normaliser(steps: Step[]): (text: string) => string {
  const compiled = steps.map(([pattern, replacement]) => [new RegExp(pattern, 'g'), replacement] as const)
  return (text) => compiled.reduce(
    (result, [pattern, replacement]) => result.replace(pattern, replacement),
    text.normalize('NFD').replace(capital, (letter) => letter.toLowerCase()),
  )
}

/** Returns a text for searching, without capitals and accents: "jose" finds "José". */
export const folded = normaliser(searchSteps)

/** Returns a text for sorting. Its character codes give the order of a Spanish dictionary, with numbers by size. */
export const sortKey = normaliser(orderSteps)
