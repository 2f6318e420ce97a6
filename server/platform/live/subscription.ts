import { Refusal } from '@/both/platform/caller'
import { fromServer } from '@/both/platform/protocol'
import type { Publication, PublicationContext } from '../declare'
import { report } from '../report'
import type { Services } from '../services'
import { type Audience, LiveQuery, type Query } from './liveQuery'

export interface Subscriber {
  /** Sends one message, given as JSON. */
  post(message: string): void
  settling(work: Promise<void>): void
  context(): Omit<PublicationContext, 'follow'> | undefined
}

const retryAfter = 3000

/** One publication as one page receives it. */
export class Subscription {
  private live: LiveQuery[] = []
  private followed: LiveQuery[] = []
  private opened = ''
  private turn: Promise<void> = Promise.resolve()
  private next?: Promise<void>
  private closed = false

  constructor(
    private readonly id: number,
    private readonly publication: Publication,
    private readonly args: unknown[],
    private readonly services: Services,
    private readonly subscriber: Subscriber,
  ) {}

  /** Works out what is published and sends it whole, unless the page has just that already. */
  refresh(): Promise<void> {
    // One that has not begun yet sees all that has changed until then.
    this.next ??= this.turn.then(() => {
      this.next = undefined
      return this.open()
    }).catch((error: unknown) => this.failed(error))
    return (this.turn = this.next)
  }

  close(): void {
    this.closed = true
    this.end()
  }

  private end(): void {
    for (const query of [...this.live, ...this.followed]) query.close()
    this.live = []
    this.followed = []
    this.opened = ''
  }

  /** Until the documents can be read, the page keeps those that it has: it must not take a fault for an empty list. */
  private failed(error: unknown): void {
    this.end()
    if (this.closed) return
    report('Publicación', error)
    setTimeout(() => void this.refresh(), retryAfter).unref()
  }

  private async open(): Promise<void> {
    if (this.closed) return
    const followed = this.followed
    this.followed = []
    const queries = await this.queries().finally(() => followed.forEach((query) => query.close()))
    if (this.closed) return this.end()
    const opened = JSON.stringify(queries)
    if (opened === this.opened) return
    this.opened = opened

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
    const sets = queries.map(({ collection }, index) => ({ collection, documents: documents[index]! }))
    this.subscriber.post(fromServer.ready(this.id, sets))
    const since = held
    held = undefined
    for (const message of since) this.subscriber.post(message)
  }

  private async queries(): Promise<Query[]> {
    const context = this.subscriber.context()
    if (!context) return []
    const follow = async <T>(query: Query<T>): Promise<T[]> => {
      const again = () => this.subscriber.settling(this.refresh())
      const live = this.liveQuery(query, { send: again, drop: again })
      this.followed.push(live)
      return (await live.open()).map((text) => JSON.parse(text) as T)
    }
    try {
      return await this.publication.queries({ ...context, follow }, ...(this.args as never[]))
    } catch (error) {
      if (error instanceof Refusal) return []
      throw error
    }
  }

  private liveQuery(query: Query, audience: Omit<Audience, 'settling'>): LiveQuery {
    const { database, changes } = this.services
    const anew = () => {
      this.opened = ''
      return this.refresh()
    }
    const settling = (work: Promise<void>) => this.subscriber.settling(work.catch(anew))
    return new LiveQuery(query, database, changes, { ...audience, settling })
  }
}
