import type { Publication, PublicationContext } from '../declare'
import type { Services } from '../services'
import { LiveQuery, type Query } from './liveQuery'

export interface Subscriber {
  /** Sends one message, given as JSON. */
  post(message: string): void
  settling(work: Promise<void>): void
  context(): Omit<PublicationContext, 'follow'> | undefined
}

/** One publication as one page receives it. */
export class Subscription {
  private live: LiveQuery[] = []
  private followed: LiveQuery[] = []
  private opened = ''
  private turn: Promise<void> = Promise.resolve()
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
    this.turn = this.turn.then(() => this.open()).catch((error: unknown) => {
      console.error('Publicación:', error)
      if (!this.closed) this.subscriber.post(`["ready",${this.id},[]]`)
    })
    return this.turn
  }

  close(): void {
    this.closed = true
    for (const query of [...this.live, ...this.followed]) query.close()
  }

  private async open(): Promise<void> {
    if (this.closed) return
    const followed = this.followed
    this.followed = []
    const queries = await this.queries()
    for (const query of followed) query.close()
    const opened = JSON.stringify(queries)
    if (this.closed || opened === this.opened) return
    this.opened = opened

    const previous = this.live
    let held: string[] | undefined = []
    const post = (message: string) => (held ? held.push(message) : this.subscriber.post(message))
    this.live = queries.map((query, index) =>
      this.liveQuery(query, {
        send: (text) => void post(`["set",${this.id},${index},${text}]`),
        drop: (id) => void post(`["gone",${this.id},${index},${JSON.stringify(id)}]`),
      }),
    )
    const documents = await Promise.all(this.live.map((query) => query.open()))
    for (const query of previous) query.close()
    if (this.closed) return this.close()
    const sets = documents.map((texts, index) => `["${queries[index]!.collection}",[${texts.join(',')}]]`)
    this.subscriber.post(`["ready",${this.id},[${sets.join(',')}]]`)
    const since = held
    held = undefined
    for (const message of since) this.subscriber.post(message)
  }

  private async queries(): Promise<Query[]> {
    const context = this.subscriber.context()
    if (!context) return []
    const follow = async <T>(query: Query): Promise<T[]> => {
      const again = () => this.subscriber.settling(this.refresh())
      const live = this.liveQuery(query, { send: again, drop: again })
      this.followed.push(live)
      return (await live.open()).map((text) => JSON.parse(text) as T)
    }
    return this.publication.queries({ ...context, follow }, ...(this.args as never[]))
  }

  private liveQuery(query: Query, audience: { send(text: string): void; drop(id: string): void }): LiveQuery {
    const { database, changes } = this.services
    const settling = (work: Promise<void>) => this.subscriber.settling(work)
    return new LiveQuery(query, database, changes, { ...audience, settling })
  }
}
