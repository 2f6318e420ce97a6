import { folded } from './collation'

/**
 * What people look for by name, in every list: each word that they type is in the name, in any order, whatever its
 * accents, capitals and number. Names that begin with the text come first, then those that have its very words.
 */
export interface Sought {
  text: string
  /** Each word in the forms that will do. */
  words: readonly string[][]
}

/** What may be searched by its name, and by the other names that people have for it. */
export interface Named {
  name: string
  otherNames?: string
}

/** Nobody needs more to tell a name, and each is looked for in every one. */
const mostWords = 12

const connecting = new Set(['a', 'al', 'con', 'de', 'del', 'el', 'en', 'la', 'las', 'los', 'y'])

export function soughtBy(typed: string): Sought {
  const text = folded(typed).trim()
  const words = text.split(/\s+/).map((word) => word.replace(/^[.,;:()]+(?=\w)|(?<=\w)[.,;:()]+$/g, '')).filter(Boolean)
  const telling = words.filter((word) => !connecting.has(word))
  const different = [...new Set(telling.length ? telling : words)]
  return { text, words: different.slice(0, mostWords).map((word) => formsOf(word).flatMap(spellingsOf)) }
}

/** The word, and what it begins with in the singular or in the plural. */
function formsOf(word: string): string[] {
  if (/..ces$/.test(word)) return [word, `${word.slice(0, -3)}z`]
  if (/..z$/.test(word)) return [word, `${word.slice(0, -1)}ces`]
  if (/...[^aeiou]es$/.test(word)) return [word, word.slice(0, -1), word.slice(0, -2)]
  return /...s$/.test(word) ? [word, word.slice(0, -1)] : [word]
}

/** Phones write a curved apostrophe by themselves, keyboards a straight one. */
const spellingsOf = (word: string): string[] =>
  (/['’]/.test(word) ? [word.replace(/['’]/g, '\''), word.replace(/['’]/g, '’')] : [word])

export const textOf = ({ name, otherNames }: Named): string => (otherNames ? `${name}\n${otherNames}` : name)

/** Whether a folded text has all that is sought. */
export const isFound = ({ words }: Sought, text: string): boolean =>
  words.every((forms) => forms.some((form) => text.includes(form)))

/** What parts the words of a name, besides blanks. */
export const marks = '.,;:()/+"-'
const everyMark = new RegExp(`[${marks}]`, 'g')

/** How near a name is to what is sought, from 0 on: it begins so, has the very words, has words that begin so. */
export function distance({ text, words }: Sought, name: string): number {
  const found = folded(name)
  if (found.startsWith(text)) return 0
  const spaced = ` ${found.replace(everyMark, ' ')} `
  const has = (end: string) => words.every((forms) => forms.some((form) => spaced.includes(` ${form}${end}`)))
  return has(' ') ? 1 : has('') ? 2 : 3
}

/** The test for what has been typed. Nothing typed finds everything. */
export function finder(typed: string): (named: Named) => boolean {
  const sought = soughtBy(typed)
  return (named) => isFound(sought, folded(textOf(named)))
}

/** Otherwise they stay in their order. */
export function nearestFirst<Item>(items: readonly Item[], typed: string, nameOf: (item: Item) => string): Item[] {
  const sought = soughtBy(typed)
  if (!sought.text) return [...items]
  return items
    .map((item) => ({ item, far: distance(sought, nameOf(item)) }))
    .sort((a, b) => a.far - b.far)
    .map(({ item }) => item)
}

/** The items that somebody looks for, the nearest first. */
export const foundBy = <Item>(items: readonly Item[], typed: string, nameOf: (item: Item) => string): Item[] => {
  const isSought = finder(typed)
  return nearestFirst(items.filter((item) => isSought({ name: nameOf(item) })), typed, nameOf)
}
