import { setImmediate as tick } from 'node:timers/promises'
import { Refusal } from '@/both/platform/caller'
import { isSame } from '@/both/platform/edits'
import { fromServer } from '@/both/platform/protocol'
import { DatabaseLost } from '../database/engines/database'
import type { Publication, PublicationContext } from '../declare'
import { resume, type Work } from '../limits/work'
import type { Refused } from '../once'
import { report } from '../report'
import type { Services } from '../services'
import { LiveQuery, type Query, type QueryListener } from './liveQuery'

interface Subscriber {
  /** Sends one message, given as JSON. */
  post(message: string): void
  settling(work: Promise<void>): void
  /** Limits how many subscriptions of a person read at once: their documents are in memory until they are sent. */
  inTurn(read: () => Promise<void>): Promise<void>
  /** Counts memory that the subscription uses. Negative `bytes` release it. */
  hold(bytes: number): void
  /** Bytes of memory that the subscription takes without any documents. */
  weight: number
  /** The work that its thread time counts as. */
  work: Work
  /** True if the person who is signed in on the page may read it now. */
  isAdmitted(): boolean
  /** Returns a refusal if the person has sent something harmful before (`limits/conduct.ts`). */
  refusal(): Refused | undefined
  context(): Omit<PublicationContext, 'follow' | 'againNextHour'>
}

/** Bytes of memory for knowing which version of a document the page has. */
const weightOfDocument = 125
/** Characters of documents that are parsed, or sent in one message, before others get their turn. */
const mostReadAtOnce = 1024 * 1024
/** Characters of documents in the first message, more than a studio has after ten years. */
const mostInMessage = 16 * 1024 * 1024
const retryAfter = 3000
const longestRetry = 300_000
const hour = 3_600_000

/** A page's subscription to a publication. */
export class Subscription {
  private live: LiveQuery[] = []
  private followed: LiveQuery[] = []
  private opened?: Query[]
  private turn: Promise<void> = Promise.resolve()
  private next?: Promise<void>
  private closed = false
  /** True once its turn among the page's calls has come. */
  hasBegun = false
  private failures = 0
  /** Bytes of memory that are counted for the subscription while it is open. */
  private weight = 0
  /** Bytes that were read, and not sent yet. */
  private unsent = 0
  private nextHour?: NodeJS.Timeout

  constructor(
    private readonly id: number,
    private readonly publication: Publication,
    private readonly args: unknown[],
    private readonly services: Services,
    private readonly subscriber: Subscriber,
  ) {
    this.weigh()
  }

  /** Evaluates the publication, and sends its documents, unless the page already has the same queries. */
  refresh(): Promise<void> {
    this.hasBegun = true
    const read = () => {
      this.next = undefined
      return this.open()
    }
    // Somebody who may no longer read it gets nothing from now on, and does not have to queue for that.
    if (!this.subscriber.isAdmitted()) this.end()
    const inTurn = () => (this.subscriber.isAdmitted() ? this.subscriber.inTurn(read) : read())
    // A refresh that still waits will include all changes until then, so one is enough.
    this.next ??= this.turn.then(inTurn).catch((error: unknown) => this.failed(error)).finally(() => this.release())
    return (this.turn = this.next)
  }

  close(): void {
    this.closed = true
    this.end()
    this.weigh()
  }

  private weigh(): void {
    const followed = [...this.live, ...this.followed].reduce((sum, query) => sum + query.size, 0)
    const weight = this.closed ? 0 : this.subscriber.weight + followed * weightOfDocument
    this.subscriber.hold(weight - this.weight)
    this.weight = weight
  }

  private hold(bytes: number): void {
    this.unsent += bytes
    this.subscriber.hold(bytes)
  }

  /** Releases the memory that was counted for reading: the documents were sent, or are no longer needed. */
  private release(): void {
    this.hold(-this.unsent)
  }

  private end(): void {
    clearTimeout(this.nextHour)
    for (const query of [...this.live, ...this.followed]) query.close()
    this.live = []
    this.followed = []
    this.opened = undefined
  }

  /** Tries again later. Until then the page keeps its documents, since an error must not look like an empty list. */
  private failed(error: unknown): void {
    this.end()
    if (this.closed) return
    report('Publicación', error)
    // A query that was too slow will be so again, so each wait is longer. After an outage it stays short.
    const wait = error instanceof DatabaseLost ? retryAfter : Math.min(retryAfter * 2 ** this.failures++, longestRetry)
    setTimeout(() => void this.refresh(), wait).unref()
  }

  private async open(): Promise<void> {
    if (this.closed) return
    const refusal = this.subscriber.refusal()
    if (refusal) {
      this.end()
      // A refusal must not look like an empty list either.
      return this.subscriber.post(fromServer.refused(this.id, refusal.refused))
    }
    await resume(this.subscriber.work)
    const followed = this.followed
    this.followed = []
    const queries = await this.queries().finally(() => followed.forEach((query) => query.close()))
    if (this.closed) return this.end()
    if (isSame(queries, this.opened)) return this.weigh()
    this.opened = queries

    const previous = this.live
    let held: string[] | undefined = []
    const post = (message: string) => (held ? held.push(message) : this.subscriber.post(message))
    this.live = queries.map((query, index) =>
      this.liveQuery(query, {
        send: (text) => void post(fromServer.set(this.id, index, text)),
        edit: (id, edits) => void post(fromServer.edit(this.id, index, id, edits)),
        drop: (id) => void post(fromServer.gone(this.id, index, id)),
      }))
    const documents = await Promise.all(this.live.map((query) => query.open())).finally(() => {
      for (const query of previous) query.close()
    })
    if (this.closed) return
    this.failures = 0
    this.weigh()
    await this.give(queries, documents)
    if (this.closed) return
    const since = held
    held = undefined
    for (const message of since) this.subscriber.post(message)
  }

  /** Sends the documents. Not done in `open`, whose listeners live on, and would keep all documents in memory. */
  private async give(queries: Query[], documents: string[][]): Promise<void> {
    let length = 0
    const first = documents.map((texts) => texts.filter((text) => (length += text.length) < mostInMessage))
    const sets = queries.map(({ collection }, index) => ({ collection, documents: first[index]! }))
    this.subscriber.post(fromServer.ready(this.id, sets))
    if (length < mostInMessage) return
    for (const [index, texts] of documents.entries()) {
      for (const text of texts.slice(first[index]!.length)) {
        length += text.length
        // Not after each document: for each message the page computes its lists again.
        if (length > mostReadAtOnce) {
          length = 0
          await letOthersIn(this.subscriber.work)
          if (this.closed) return
        }
        this.subscriber.post(fromServer.set(this.id, index, text))
      }
    }
  }

  private async queries(): Promise<Query[]> {
    if (!this.subscriber.isAdmitted()) return []
    const context = this.subscriber.context()
    const follow = async <T>(query: Query<T>): Promise<T[]> => {
      const again = () => this.subscriber.settling(this.refresh())
      const live = this.liveQuery(query, { send: again, drop: again })
      this.followed.push(live)
      const documents: T[] = []
      let length = 0
      for (const text of await live.open()) {
        length += text.length
        if (length > mostReadAtOnce) {
          length = 0
          await letOthersIn(this.subscriber.work)
        }
        documents.push(JSON.parse(text) as T)
      }
      return documents
    }
    const againNextHour = () => {
      clearTimeout(this.nextHour)
      // A second late, since a timer may be early.
      this.nextHour = setTimeout(() => void this.refresh(), hour - Date.now() % hour + 1000).unref()
    }
    try {
      return await this.publication.queries({ follow, againNextHour, ...context }, ...(this.args as never[]))
    } catch (error) {
      if (error instanceof Refusal) return []
      throw error
    }
  }

  private liveQuery(query: Query, listener: Omit<QueryListener, 'settling'>): LiveQuery {
    const { database, changes } = this.services
    const anew = () => {
      this.opened = undefined
      return this.refresh()
    }
    const settling = (work: Promise<void>) => this.subscriber.settling(work.catch(anew).finally(() => this.release()))
    const hold = (bytes: number) => this.hold(bytes)
    return new LiveQuery(query, database, changes, { settling, hold, ...listener })
  }
}

async function letOthersIn(work: Work): Promise<void> {
  await tick()
  await resume(work)
}
