import type { CollectionName } from '@/collections/documents'
import type { Document, Instant } from '@/collections/types'
import type { RefusalKind } from './caller'
import type { Edit } from './edits'

/**
 * The messages between a page and the server, and the rules that hold between them:
 *
 * - Calls of one connection run in the order in which they were sent, except those of methods that are `unordered`. A
 *   change that is refused while the database is away, or by a limit for no longer than `longestHold`, keeps its place:
 *   all later ones are refused too, until the page has repeated it or given it up.
 * - A call takes effect once. The page gives it an idempotency key, the seed. The server remembers it for `keptDays`,
 *   and answers a repeated call as it did the first time.
 * - The changes of a call reach the page's subscriptions before its answer.
 * - Edits refer to the version that was sent last, and to no other. On a new connection all documents are sent whole.
 * - Until a call is answered, the page shows its optimistic update. The latest of several calls wins, and all of them
 *   lie on top of the server's documents.
 */

/** Messages of the page. Their `id` is a number, which the page counts up for calls and subscriptions together. */
export type FromPage =
  | [kind: 'call', id: number, name: string, args: readonly unknown[], seed?: string, isRepeated?: true]
  | [kind: 'open', id: number, name: string, args: readonly unknown[]]
  /** Ends a subscription, or gives up a call that was refused temporarily. */
  | [kind: 'close', id: number]
  | [kind: 'ping']

/** Messages of the server. They are sent in lists, and those that belong together are in the same one. */
export type FromServer =
  | [kind: 'answer', id: number, value?: unknown]
  /** Refuses a call, or a subscription, which then has no documents. */
  | [kind: 'refused', id: number, reason: string, isPassing?: boolean, wait?: number, kind?: RefusalKind]
  | [kind: 'ready', id: number, sets: Sets]
  | [kind: 'set', id: number, set: number, document: Document]
  | [kind: 'edit', id: number, set: number, documentId: string, edits: Edit[]]
  | [kind: 'gone', id: number, set: number, documentId: string]
  | [kind: 'pong']

/** The documents of a subscription, with one list for each of its queries. */
export type Sets = [collection: CollectionName | 'accounts', documents: Document[]][]

/** Writes the server's messages. Documents, edits and answers are JSON already, and are inserted as they are. */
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

/** The ids, the version and the time that a call gives to all that it writes. */
export interface CallMarks {
  /** Returns an id for a new document, or for an entry of a list. It is the same on the page and on the server. */
  newId(): string
  /** Identifies the call. It is stored in each changed record, so that page and server have the same version. */
  version: string
  /** The time of the call, by the clock of page or server. Only for showing and sorting, never for finding anything. */
  at: Instant
}

/** Creates the marks of a call. Each run needs new ones, because the ids are counted. */
export function marksOf(seed: string, at: Instant): CallMarks {
  let count = 0
  return { newId: () => `${seed}${count++ || ''}`, version: seed, at }
}

/** Bytes of the longest message that the server accepts: for methods with `long`, for others, and for visitors. */
export const longestMessage = 8 * 1024 * 1024
export const longestUsual = 256 * 1024
export const longestOfVisitor = 64 * 1024

export const tooLong = 'Es demasiado grande para enviarlo. Acórtalo o divídelo.'

/**
 * Days for which a device keeps what was not saved: long enough for a holiday, while somebody who never comes back
 * leaves no diary behind. The server remembers for as long which calls it has run, so that none takes effect twice.
 */
export const keptDays = 30

/** Milliseconds. A change that a limit refuses for longer does not hold up later ones. */
export const longestHold = 120_000

export const outcomeUnknown =
  'Se ha perdido la conexión y no sabemos si la operación se completó. Compruébalo antes de repetirla.'
