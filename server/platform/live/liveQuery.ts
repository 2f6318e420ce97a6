import { setTimeout as pause } from 'node:timers/promises'
import { compareRanks, type Order, type Rank, rankOf, readOrder } from '@/both/platform/order'
import type { Search } from '@/both/platform/search'
import { matcher, type Path, type Picked, searchOf, type Selector, valueAt } from '@/both/platform/selector'
import type { Document } from '@/collections/types'
import type { Change, Changes, Watcher, Watchers } from '../database/documents/changes'
import type { Elements, Fields } from '../database/documents/fields'
import type { ServerCollection, ServerDocuments } from '../database/documents/types'
import { type Database, DatabaseLost } from '../database/engines/database'
import { ofAll } from '../limits/concurrency'
import { resume, type Work } from '../limits/work'
import { Semaphore } from '../semaphore'
import { snapshotOf, type SnapshotRow } from './snapshot'

/** Selects documents to follow, and their fields. A `limit` needs an `order`. */
export interface Query<T = unknown> {
  collection: ServerCollection
  selector: object
  fields?: Fields
  order?: string
  limit?: number
  /** Only for types: the documents of the result. */
  gives?: T
}

type Given<T, F> = [F] extends [string] ? (T extends unknown ? Picked<T, F | '_id'> : never) : T

interface Cut<T> {
  order: Order<T>
  limit: number
}

/**
 * Creates a query for documents that match `selector`, with only these fields. `T` is never passed, but follows from
 * the collection. With `ServerDocuments[K]` in its place, the compiler would evaluate the paths of all collections
 * together, which took most of every type check.
 */
export function query<
  K extends ServerCollection, T = ServerDocuments[K], const F extends Path<T> | Elements = Elements,
>(
  collection: K,
  selector: NoInfer<Selector<T>>,
  fields?: readonly F[],
  cut?: NoInfer<Cut<T>>,
): Query<Given<ServerDocuments[K], F>> {
  return { collection, selector, fields, ...cut }
}

export interface QueryListener {
  /** Called with a document as JSON. */
  send(text: string): void
  /** Called with the edits, as JSON, of a document that was sent before. Without this, the document is sent again. */
  edit?(id: string, edits: string): void
  drop(id: string): void
  /** Called with the bytes that are in memory until they have been sent. */
  hold?(bytes: number): void
  /** Called while documents are read again. Answers wait for `work`. If it fails, the query is no longer usable. */
  settling(work: Promise<void>): void
}

interface Held {
  id: string
  version: number
  /** The document's value in the field by which the query is sorted. */
  value: unknown
  /** The sort key of the document, computed when it is first needed. */
  rank?: Rank
}

/** Limits how many queries are read again at once. After an outage all are, since changes may have been missed. */
const renewals = new Semaphore(ofAll.renewedLists)
/** Reading again counts as the server's own work, not as that of the person for whom the thread works just then. */
const renewing: Work = { name: 'listas que se leen de nuevo' }

/** A live query keeps its result up to date. What a change means for it follows from the changed document alone. */
export class LiveQuery implements Watcher {
  private readonly held = new Map<string, Held>()
  private matches?: (document: Document) => boolean
  private readonly watchers: Watchers
  private readonly order: ReturnType<typeof readOrder>
  private readonly search?: Search
  /** Changes that have arrived while the documents are being read. */
  private waiting: Change[] | undefined
  private reading: Promise<void> = Promise.resolve()
  /** True while the query waits to be read again. It still handles changes until then. */
  private isDue = false
  private closed = false

  constructor(
    private readonly query: Query,
    private readonly database: Database,
    changes: Changes,
    private readonly listener: QueryListener,
  ) {
    this.watchers = changes.watchers(query.collection)
    this.order = readOrder(query.order ?? '_id')
    // A limited list by name begins with the names closest to the search text.
    if (query.order === 'name') this.search = searchOf(query.selector)
  }

  get size(): number {
    return this.held.size
  }

  /** Begins to follow, and returns the current documents as JSON. If this fails, the query has to be closed. */
  async open(): Promise<string[]> {
    this.watchers.add(this, this.query.selector)
    const opening = this.read()
    this.reading = opening.then(() => {}, () => {})
    const rows = await opening
    if (this.closed) return []
    for (const row of rows) this.hold(row)
    this.catchUp()
    return rows.map((row) => row.text)
  }

  close(): void {
    this.closed = true
    this.watchers.remove(this, this.held.keys())
  }

  consider(change: Change): void {
    if (this.waiting) {
      this.waiting.push(change)
      return
    }
    const held = this.held.get(change.id)
    if (held && change.version <= held.version) return
    this.matches ??= matcher(this.query.selector)
    if (!change.document || !this.matches(change.document)) {
      if (held) this.leave(change.id)
      return
    }
    const now = { id: change.id, version: change.version, value: this.valueOf(change.document) }
    if (this.query.limit !== undefined && (!held || held.value !== now.value)) return this.place(change, now)
    this.pass(change, now)
  }

  reload(): void {
    if (this.isDue) return
    this.isDue = true
    void renewals.run(async () => {
      await resume(renewing)
      this.isDue = false
      await this.renew()
      // The database is still away, so the next queries would fail too.
      if (this.isDue) await pause(1000, undefined, { ref: false })
    })
  }

  private async renew(): Promise<void> {
    // A reading that is in progress may have begun too early, so another one follows it.
    this.reading = this.reading.then(() => this.readAgain())
    this.listener.settling(this.reading)
    await this.reading.catch(() => {})
  }

  /** Sends the edits to a listener with the previous version, or else the document. Nothing if no field has changed. */
  private pass(change: Change, now: Held): void {
    const { fields } = this.query
    const held = this.held.get(change.id)
    const edits = held && held.version === change.previous?.version ? change.edits(fields) : undefined
    // The fields include a history that was not read for this change.
    if (!edits && change.text(fields) === undefined) return void this.renew()
    this.hold(now)
    if (edits === '[]') return
    if (edits && this.listener.edit) this.listener.edit(change.id, edits)
    else this.listener.send(change.text(fields)!)
  }

  private leave(id: string): void {
    const full = this.held.size === this.query.limit
    this.held.delete(id)
    this.watchers.release(this, id)
    this.listener.drop(id)
    if (full) void this.renew()
  }

  /** Handles a document that enters a limited query, or moves within it. */
  private place(change: Change, now: Held): void {
    const held = this.held.get(change.id)
    const full = this.held.size === this.query.limit
    const last = full ? this.last(change.id) : undefined
    const inside = !full || (last !== undefined && this.precedes(now, last))
    if (held && full && !inside) {
      // The document has moved behind the last one, or is the only one: another one may belong in its place.
      this.pass(change, now)
      void this.renew()
      return
    }
    if (!inside) return
    this.pass(change, now)
    if (!held && last) {
      this.held.delete(last.id)
      this.watchers.release(this, last.id)
      this.listener.drop(last.id)
    }
  }

  private last(except: string): Held | undefined {
    let last: Held | undefined
    for (const held of this.held.values()) {
      if (held.id !== except && (!last || this.precedes(last, held))) last = held
    }
    return last
  }

  private precedes(a: Held, b: Held): boolean {
    return compareRanks(this.rank(a), this.rank(b), this.order.descending) < 0
  }

  private rank(held: Held): Rank {
    return (held.rank ??= rankOf(held.id, held.value, this.search))
  }

  private valueOf(document: Document): unknown {
    return this.query.limit === undefined ? null : valueAt(document, this.order.field) ?? null
  }

  private hold({ id, version, value, rank }: Held): void {
    if (!this.held.has(id)) this.watchers.hold(this, id)
    this.held.set(id, { id, version, value, rank })
  }

  private async read(): Promise<SnapshotRow[]> {
    this.waiting = []
    this.watchers.reading.add(this)
    return snapshotOf(this.query, this.database, {
      isOver: () => this.closed,
      hold: (bytes) => this.listener.hold?.(bytes),
    })
  }

  private async readAgain(): Promise<void> {
    if (this.closed) return
    const rows = await this.read().catch((error: unknown) => {
      if (!(error instanceof DatabaseLost)) throw error
      // Tries again later. The page keeps its documents until then.
      this.reload()
    })
    if (this.closed) return
    if (!rows) return this.catchUp()
    const present = new Set(rows.map((row) => row.id))
    for (const id of [...this.held.keys()]) {
      if (present.has(id)) continue
      this.held.delete(id)
      this.watchers.release(this, id)
      this.listener.drop(id)
    }
    for (const row of rows) {
      if (this.held.get(row.id)?.version === row.version) continue
      this.hold(row)
      this.listener.send(row.text)
    }
    this.catchUp()
  }

  private catchUp(): void {
    const changes = this.waiting ?? []
    this.waiting = undefined
    this.watchers.reading.delete(this)
    if (this.closed) return
    for (const change of changes) this.consider(change)
  }
}
