import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { isRecord } from '@/both/platform/selector'
import type { Document } from '@/collections/types'
import type { Fields } from './fields'
import type { ServerCollection } from './types'

/**
 * What grows with the years lies in a column of its own in long documents, so that only the rest is read, compared and
 * written for the sake of a mark: vertical partitioning. A list is looked for only where it belongs. So whoever changes
 * these puts all documents together by an update, and gives processes another `beginning` (`vanished.ts`).
 */
const grown: { [K in ServerCollection]?: Record<string, string[]> } = {
  clients: { evolution: ['checks', 'photos'], nutrition: ['plan'], personalData: ['forms'] },
}

const listsOf = (collection: ServerCollection) => Object.entries(grown[collection] ?? {})
  .flatMap(([field, names]) => names.map((name) => `${field}.${name}`))

const lists = (Object.keys(grown) as ServerCollection[]).flatMap(listsOf)

/** It would find nothing in them, without a word. */
export function expectNoList(path: string): void {
  if (lists.includes(path)) throw new Error(`No selector may name ${path}, which lies apart`)
}

/** Those of these lists that the fields show. */
export const grownLists = (collection: ServerCollection, fields?: Fields): string[] =>
  listsOf(collection).filter((list) => !fields || fields.some((shown) => {
    const path = typeof shown === 'string' ? shown : shown.list
    return `${list}.`.startsWith(`${path}.`) || path.startsWith(`${list}.`)
  }))

/** The records in which they lie. */
export const grownIn = (collection: ServerCollection, fields?: Fields): string[] =>
  [...new Set(grownLists(collection, fields).map((list) => list.split('.')[0]!))]

/** Documents with fewer characters stay whole, but not in tests: whoever looks at what he has not read is found. */
export const parting = { from: 8000 }

export interface History {
  /** Another one after each change: whoever knows the history by it need not read it again. */
  key: string
  /** The records that have grown fields, with these alone, as JSON. Missing where nobody has needed it so far. */
  text?: string
}

/** Somebody looks at a history that has not been read. */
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

/** The records of documents whose history is still to be read. */
const unread = new WeakMap<object, History>()

/** The document with its history, which is read from its text only once somebody looks at it. */
export function whole<T extends Document>(collection: ServerCollection, { rest, history }: Parted<T>): T {
  if (!history) return rest
  const document = { ...rest }
  let parts: Records | undefined
  for (const [field, names] of placesIn(collection, rest)) {
    const record = { ...recordAt(rest, field) }
    unread.set(record, history)
    for (const name of names) {
      giveLater(record, name, () => (parts ??= JSON.parse(textOf(history)) as Records)[field]?.[name] ?? undefined)
    }
    Reflect.set(document, field, record)
  }
  return document
}

function giveLater(record: object, name: string, read: () => unknown): void {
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

/** Takes a changed document apart again. A history at which nobody has looked is the former one. */
export function split<T extends Document>(collection: ServerCollection, document: T, former: Parted<T>): Parted<T> {
  if (!former.history && !isLong(collection, document)) return { rest: document }
  const places = placesIn(collection, document)
  const isUnread = ([field, names]: [string, string[]]) => {
    const record = recordAt(document, field)
    // What was read or set is a plain field by then, also if it had been deleted before.
    const isUntouched = (name: string) => !!Object.getOwnPropertyDescriptor(record, name)?.get
    return unread.get(record) === former.history && names.every(isUntouched)
  }
  const isLeft = former.history && placesIn(collection, former.rest).length === places.length && places.every(isUnread)
  const rest = { ...document }
  const parts: Records = {}
  for (const [field, names] of places) {
    const record = recordAt(document, field)
    const pick = (chosen: string[]) => Object.fromEntries(chosen.map((name) => [name, record[name]]))
    Reflect.set(rest, field, pick(Object.keys(record).filter((name) => !names.includes(name))))
    if (!isLeft) parts[field] = pick(names)
  }
  return { rest, history: isLeft ? former.history : renewed(former.history, JSON.stringify(parts)) }
}

/** Whoever has only looked at the history has not changed it. */
const renewed = (former: History | undefined, text: string): History =>
  (former?.text && isDeepStrictEqual(JSON.parse(former.text), JSON.parse(text)) ? former : { key: randomUUID(), text })

/** What a statement gives of the history: it alone, or also its text. */
export interface HistoryRow {
  history_key?: string | null
  history?: string | null
}

/** To be written beside a document, within its row. */
export const historyJson = (history: History) => `"history":${textOf(history)},"history_key":"${history.key}"`

/** These columns. `known` is a parameter with the keys of the histories that need not come again, in one text. */
export const historySql = (known: string, isNeeded = 'true') =>
  `, history_key, CASE WHEN ${isNeeded} AND strpos(${known}, history_key) = 0 THEN history::text END AS history`

const mostRemembered = 16 * 1024 * 1024

/** The histories that were needed last, by the ids of their documents. */
export class Histories {
  /** Whether no process is at work to which a document without its history would be the whole. */
  mayBegin = true
  private readonly known = new Map<string, Required<History>>()
  private length = 0

  get(id: string): Required<History> | undefined {
    return this.known.get(id)
  }

  /** The history of a document: the one that has come with it, or else the known one, if it is that. */
  take(id: string, { history_key: key, history: text }: HistoryRow, known: History | undefined = this.get(id)) {
    if (!key) return undefined
    const history: History = text ? { key, text } : known?.key === key ? known : { key }
    if (history.text) this.keep(id, history)
    return history
  }

  keep(id: string, history: History): void {
    const text = textOf(history)
    // The last one at the end.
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
