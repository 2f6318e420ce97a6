import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { isRecord } from '@/both/platform/selector'
import type { Document } from '@/collections/types'
import type { Fields } from './fields'
import type { ServerCollection } from './types'

/**
 * The lists that grow over the years. In long documents they have a column of their own, the history, so that a small
 * change does not read, compare and write them (vertical partitioning). To change this table, add an update that moves
 * all histories back into `doc`, and give processes a new `beginning` (`vanished.ts`).
 */
const grown: { [K in ServerCollection]?: Record<string, string[]> } = {
  clients: { evolution: ['checks', 'photos'], nutrition: ['plan'], personalData: ['forms'] },
}

const listsOf = (collection: ServerCollection) => Object.entries(grown[collection] ?? {})
  .flatMap(([field, names]) => names.map((name) => `${field}.${name}`))

const lists = (Object.keys(grown) as ServerCollection[]).flatMap(listsOf)

/** Refuses a selector on one of these lists, which would silently find nothing. */
export function expectNoList(path: string): void {
  if (lists.includes(path)) throw new Error(`No selector may name ${path}, which may be in the history`)
}

/** Returns the growing lists that `fields` include, or all of them without `fields`. */
export const grownLists = (collection: ServerCollection, fields?: Fields): string[] =>
  listsOf(collection).filter((list) => !fields || fields.some((shown) => {
    const path = typeof shown === 'string' ? shown : shown.list
    return `${list}.`.startsWith(`${path}.`) || path.startsWith(`${list}.`)
  }))

/** Returns the records, such as `evolution`, that contain these lists. */
export const grownIn = (collection: ServerCollection, fields?: Fields): string[] =>
  [...new Set(grownLists(collection, fields).map((list) => list.split('.')[0]!))]

/** Documents with fewer characters get no history. In tests all have one, to find code that uses an unread one. */
export const parting = { from: 8000 }

export interface History {
  /** Changes with the content, so that a known history need not be read again. */
  key: string
  /** The records with only their growing lists, as JSON. Missing until it is needed. */
  text?: string
}

/** Thrown by code that looks at a history that was not read. */
export class Unread extends Error {
  override message = 'A history that has not been read'
}

export function textOf({ text }: History): string {
  if (text === undefined) throw new Unread()
  return text
}

/** A document as it is stored. */
export interface Parted<T> {
  rest: T
  history?: History
}

type Records = Record<string, Record<string, unknown> | undefined>

export const hasHistory = (collection: ServerCollection) => collection in grown

const recordAt = (document: Document, field: string) => Reflect.get(document, field) as Record<string, unknown>

const placesIn = (collection: ServerCollection, document: Document) =>
  Object.entries(grown[collection] ?? {}).filter(([field]) => isRecord(Reflect.get(document, field)))

/** The history from which the getters of a record read. */
const unread = new WeakMap<object, History>()

/** Joins a document with its history. The growing lists are getters, which parse the history at their first use. */
export function whole<T extends Document>(collection: ServerCollection, { rest, history }: Parted<T>): T {
  if (!history) return rest
  const document = { ...rest }
  let parts: Records | undefined
  for (const [field, names] of placesIn(collection, rest)) {
    const record = { ...recordAt(rest, field) }
    unread.set(record, history)
    for (const name of names) {
      defineLazy(record, name, () => (parts ??= JSON.parse(textOf(history)) as Records)[field]?.[name] ?? undefined)
    }
    Reflect.set(document, field, record)
  }
  return document
}

function defineLazy(record: object, name: string, read: () => unknown): void {
  const usual = { configurable: true, enumerable: true }
  const set = (value: unknown) => {
    Object.defineProperty(record, name, { ...usual, value, writable: true })
  }
  const get = () => {
    set(read())
    return Reflect.get(record, name)
  }
  Object.defineProperty(record, name, { ...usual, get, set })
}

const isLong = (collection: ServerCollection, document: Document) =>
  hasHistory(collection) && JSON.stringify(document).length > parting.from

/** Splits a changed document again. A history that nobody has looked at stays the same. */
export function split<T extends Document>(collection: ServerCollection, document: T, former: Parted<T>): Parted<T> {
  if (!former.history && !isLong(collection, document)) return { rest: document }
  const places = placesIn(collection, document)
  const isUnread = ([field, names]: [string, string[]]) => {
    const record = recordAt(document, field)
    // The getter becomes a plain field when it is read or set, even after it was deleted.
    const isUntouched = (name: string) => !!Object.getOwnPropertyDescriptor(record, name)?.get
    return unread.get(record) === former.history && names.every(isUntouched)
  }
  const isKept = former.history && placesIn(collection, former.rest).length === places.length && places.every(isUnread)
  const rest = { ...document }
  const parts: Records = {}
  for (const [field, names] of places) {
    const record = recordAt(document, field)
    const pick = (chosen: string[]) => Object.fromEntries(chosen.map((name) => [name, record[name]]))
    Reflect.set(rest, field, pick(Object.keys(record).filter((name) => !names.includes(name))))
    if (!isKept) parts[field] = pick(names)
  }
  return { rest, history: isKept ? former.history : renewed(former.history, JSON.stringify(parts)) }
}

/** Returns a history with this text: the former one if that is equal, so that it keeps its key. */
const renewed = (former: History | undefined, text: string): History =>
  (former?.text && isDeepStrictEqual(JSON.parse(former.text), JSON.parse(text)) ? former : { key: randomUUID(), text })

/** The columns of a history in a result: the key, and the text if it was read. */
export interface HistoryRow {
  history_key?: string | null
  history?: string | null
}

/** Returns the history as a part of a row in JSON. */
export const historyJson = (history: History) => `"history":${textOf(history)},"history_key":"${history.key}"`

/** Returns SQL for the columns of a history. `known` is a parameter with keys of histories whose text is left out. */
export const historySql = (known: string, isNeeded = 'true') =>
  `, history_key, CASE WHEN ${isNeeded} AND strpos(${known}, history_key) = 0 THEN history::text END AS history`

const mostRemembered = 16 * 1024 * 1024

/** A cache of the last used histories, by document id. */
export class Histories {
  /** False while a process of an older version runs, which would take a document without its history for the whole. */
  mayBegin = true
  private readonly known = new Map<string, Required<History>>()
  private length = 0

  get(id: string): Required<History> | undefined {
    return this.known.get(id)
  }

  /** The history of a row, with its text from the row or from the `known` one if the keys are equal. */
  take(id: string, { history_key: key, history: text }: HistoryRow, known: History | undefined = this.get(id)) {
    if (!key) return undefined
    const history: History = text ? { key, text } : known?.key === key ? known : { key }
    if (history.text) this.keep(id, history)
    return history
  }

  keep(id: string, history: History): void {
    const text = textOf(history)
    // Moves it to the end, since the first ones are removed when the cache is full.
    this.forget(id)
    this.known.set(id, { ...history, text })
    this.length += text.length
    for (const oldest of this.known.keys()) {
      if (this.length <= mostRemembered) break
      this.forget(oldest)
    }
  }

  forget(id: string): void {
    this.length -= this.known.get(id)?.text.length ?? 0
    this.known.delete(id)
  }
}
