import { folded } from './collation'

/**
 * A search by name, the same in every list. Each typed word must be in the name, in any order. Accents, capitals, and
 * singular or plural make no difference. Names that begin with the text come first, then those that have exactly its
 * words.
 */
export interface Search {
  text: string
  /** For each word the forms that may match. */
  words: readonly string[][]
}

/** An item that is found by its name, or by other names that people use for it. */
export interface Named {
  name: string
  otherNames?: string
}

/** Words. Nobody needs more to find a name, and each word is looked up in every name. */
const mostWords = 12

const connecting = new Set(['a', 'al', 'con', 'de', 'del', 'el', 'en', 'la', 'las', 'los', 'y'])

export function parseSearch(typed: string): Search {
  const text = folded(typed).trim()
  const words = text.split(/\s+/).map((word) => word.replace(/^[.,;:()]+(?=\w)|(?<=\w)[.,;:()]+$/g, '')).filter(Boolean)
  const telling = words.filter((word) => !connecting.has(word))
  const different = [...new Set(telling.length ? telling : words)]
  return { text, words: different.slice(0, mostWords).map((word) => formsOf(word).flatMap(spellingsOf)) }
}

/** Returns a word with its singular, and "luces" for "luz". All other plurals begin with the singular. */
function formsOf(word: string): string[] {
  if (/..ces$/.test(word)) return [word, `${word.slice(0, -3)}z`]
  if (/..z$/.test(word)) return [word, `${word.slice(0, -1)}ces`]
  if (/...[^aeiou]es$/.test(word)) return [word, word.slice(0, -1), word.slice(0, -2)]
  return /...s$/.test(word) ? [word, word.slice(0, -1)] : [word]
}

/** Returns a word with both kinds of apostrophe: phones type a curved one, and keyboards a straight one. */
const spellingsOf = (word: string): string[] =>
  (/['’]/.test(word) ? [word.replace(/['’]/g, '\''), word.replace(/['’]/g, '’')] : [word])

export const textOf = ({ name, otherNames }: Named): string => (otherNames ? `${name}\n${otherNames}` : name)

/** True if a folded text contains all that is searched. */
export const isFound = ({ words }: Search, text: string): boolean =>
  words.every((forms) => forms.some((form) => text.includes(form)))

/** The characters that separate the words of a name, besides spaces. */
export const punctuation = '.,;:()/+"-'
const everyMark = new RegExp(`[${punctuation}]`, 'g')

/** Returns 0 if a name begins with the text, 1 if it has its exact words, 2 if it has words that begin so, else 3. */
export function distance({ text, words }: Search, name: string): number {
  const found = folded(name)
  if (found.startsWith(text)) return 0
  const spaced = ` ${found.replace(everyMark, ' ')} `
  const has = (end: string) => words.every((forms) => forms.some((form) => spaced.includes(` ${form}${end}`)))
  return has(' ') ? 1 : has('') ? 2 : 3
}

/** Returns a function that tests an item for a typed search. An empty one finds everything. */
export function finder(typed: string): (named: Named) => boolean {
  const search = parseSearch(typed)
  return (named) => isFound(search, folded(textOf(named)))
}

/** Sorts the best matches for a typed search first. Equal ones stay in their order. */
export function nearestFirst<Item>(items: readonly Item[], typed: string, nameOf: (item: Item) => string): Item[] {
  const search = parseSearch(typed)
  if (!search.text) return [...items]
  return items
    .map((item) => ({ item, far: distance(search, nameOf(item)) }))
    .sort((a, b) => a.far - b.far)
    .map(({ item }) => item)
}

/** Returns the items that match a typed search, the best matches first. */
export const foundBy = <Item>(items: readonly Item[], typed: string, nameOf: (item: Item) => string): Item[] => {
  const isSought = finder(typed)
  return nearestFirst(items.filter((item) => isSought({ name: nameOf(item) })), typed, nameOf)
}
