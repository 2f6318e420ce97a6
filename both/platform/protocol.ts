import type { CollectionName } from '@/collections/documents'
import type { Document, Instant } from '@/collections/types'
import type { RefusalKind } from './caller'
import type { Edit } from './edits'

/**
 * What a page and the server say to each other, and the laws that hold between them:
 *
 * - Calls of one connection run in the order in which they were sent, except those that the server has marked
 *   `unordered`. A change that is refused while the database is away, or by a limit for no longer than `longestHold`,
 *   keeps its place: those sent after it are refused too, until it has come again or the page has closed it.
 * - A call takes effect once. The page gives it a seed, by which the server knows it again for `keptDays`, and gives
 *   it the answer of the first time.
 * - What a call has changed reaches the page's subscriptions before its answer.
 * - Edits are of the version that was sent last, and of no other. After a new connection everything comes whole.
 * - Until its answer the page shows what a call does by itself. Of several calls the latest decides, and the server's
 *   documents lie beneath them all.
 */

/** Numbers tell calls and subscriptions apart: the page counts both together. */
export type FromPage =
  | [kind: 'call', id: number, name: string, args: readonly unknown[], seed?: string, isRepeated?: true]
  | [kind: 'open', id: number, name: string, args: readonly unknown[]]
  /** A subscription, or a call that was refused in passing and is given up. */
  | [kind: 'close', id: number]
  | [kind: 'ping']

/** They travel as a list, with all that belongs together in one. */
export type FromServer =
  | [kind: 'answer', id: number, value?: unknown]
  /** A call, or a subscription, which gives nothing then. */
  | [kind: 'refused', id: number, reason: string, isPassing?: boolean, wait?: number, kind?: RefusalKind]
  | [kind: 'ready', id: number, sets: Sets]
  | [kind: 'set', id: number, set: number, document: Document]
  | [kind: 'edit', id: number, set: number, documentId: string, edits: Edit[]]
  | [kind: 'gone', id: number, set: number, documentId: string]
  | [kind: 'pong']

/** What a subscription gives: the documents of each of its queries. */
export type Sets = [collection: CollectionName | 'accounts', documents: Document[]][]

/** Documents, edits and answers are JSON already when the server sends them, and are put in as they stand. */
export const fromServer = {
  answer: (id: number, value?: string) => (value === undefined ? `["answer",${id}]` : `["answer",${id},${value}]`),
  refused: (id: number, reason: string, isPassing = false, wait = 0, kind?: RefusalKind) => {
    const rest = kind ? [isPassing, wait, kind] : wait ? [isPassing, wait] : isPassing ? [isPassing] : []
    return JSON.stringify(['refused', id, reason, ...rest])
  },
  ready: (id: number, sets: readonly { collection: string; documents: readonly string[] }[]) =>
    `["ready",${id},[${sets.map((set) => `["${set.collection}",[${set.documents.join(',')}]]`).join(',')}]]`,
  set: (id: number, set: number, document: string) => `["set",${id},${set},${document}]`,
  edit: (id: number, set: number, documentId: string, edits: string) =>
    `["edit",${id},${set},${JSON.stringify(documentId)},${edits}]`,
  gone: (id: number, set: number, documentId: string) => `["gone",${id},${set},${JSON.stringify(documentId)}]`,
  pong: () => '["pong"]',
} satisfies Record<FromServer[0], (...given: never[]) => string>

/** What a call puts on all that it writes. */
export interface CallMarks {
  /** Ids for new documents and for entries of lists: the page gives its optimistic ones the same as the server. */
  newId(): string
  /** Stands beside what was changed: which call has done it, so that page and server know the same. */
  version: string
  /** The moment of the call, by the clock of whoever runs it: it is shown and sorted by, and nothing is found by it. */
  at: Instant
}

/** To be made anew for each run: ids are counted. */
export function marksOf(seed: string, at: Instant): CallMarks {
  let count = 0
  return { newId: () => `${seed}${count++ || ''}`, version: seed, at }
}

/** The longest message that the server takes, in bytes: for a method that says so, else, and of a visitor. */
export const longestMessage = 8 * 1024 * 1024
export const longestUsual = 256 * 1024
export const longestOfVisitor = 64 * 1024

export const tooLong = 'Es demasiado grande para enviarlo. Acórtalo o divídelo.'

/**
 * A device keeps for so many days what nobody has saved: long enough for a holiday, and no diary of somebody who never
 * comes back. The server knows for as long which calls it has carried out, so that none is done twice.
 */
export const keptDays = 30

/** In milliseconds. A change that a limit refuses for longer holds up no other. */
export const longestHold = 120_000

export const outcomeUnknown =
  'Se ha perdido la conexión y no sabemos si la operación se completó. Compruébalo antes de repetirla.'
