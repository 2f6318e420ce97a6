/**
 * Texts as people search and order them. Databases differ in their collations, so the rules are spelled out here, as
 * patterns that JavaScript and SQL read alike. Names are stored in both forms: a new rule needs new columns.
 */

/** What is replaced, everywhere in the text, and by what. */
export type Step = readonly [pattern: string, replacement: string]

/** The letters that have a small form, once accents are apart: Latin, Greek and Cyrillic. */
export const capitals = Array.from({ length: 0x530 }, (_, code) => String.fromCharCode(code))
  .filter((letter) => letter.toLowerCase() !== letter && letter.normalize('NFD') === letter)

const withoutAccents: Step = ['[\\u0300-\\u036f]', '']

export const searchSteps: Step[] = [withoutAccents]

export const orderSteps: Step[] = [
  // The "ñ" is a letter of its own, after every "n".
  ['n\\u0303', 'nÿ'],
  withoutAccents,
  // Signs only part words: "¡Vamos!" stands under V.
  ['[^a-z0-9.,\\u00df-\\u1fff\\u3040-\\ud7a3]+', ' '],
  ['^[ .,]+| $', ''],
  // Numbers get one width: "Día 2" comes before "Día 10".
  ['([0-9]+)', '000000000$1'],
  ['0*([0-9]{10,})', '$1'],
]

const capital = new RegExp(`[${capitals.join('')}]`, 'g')

function following(steps: Step[]): (text: string) => string {
  const compiled = steps.map(([pattern, replacement]) => [new RegExp(pattern, 'g'), replacement] as const)
  return (text) => compiled.reduce(
    (result, [pattern, replacement]) => result.replace(pattern, replacement),
    text.normalize('NFD').replace(capital, (letter) => letter.toLowerCase()),
  )
}

/** Without case and accents: "jose" finds "José". */
export const folded = following(searchSteps)

/** A text whose character codes give the order of a Spanish dictionary, with numbers as numbers. */
export const sortKey = following(orderSteps)
