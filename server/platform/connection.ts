import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { z } from 'zod'
import { notAllowed, Refusal } from '@/both/caller'
import { longestMessage, longestOfVisitor, tooLong } from '@/both/messages'
import type { Account } from './database/documents'
import { newId, Taken } from './database/store'
import { admits, type Method, type Publication } from './declare'
import { Identity } from './identity'
import { Subscription } from './live/subscription'
import { sender } from './live/wire'
import { once, type Outcome, type Refused } from './once'
import { Places } from './places'
import type { Services } from './services'
import type { Whole } from './transaction'

export interface Declarations {
  methods: Record<string, Method>
  publications: Record<string, Publication>
}

/** The seed is the page's own for each call: it gives the ids of new documents, and tells a call from all others. */
interface Sending {
  seed?: string
  isRepeated?: boolean
}

const invalid = 'Los datos enviados no son válidos.'
const tooMany: Refused = {
  refused: 'Demasiadas peticiones a la vez. Vuelve a intentarlo en un momento.',
  isPassing: true,
}
const mostSubscriptions = 200
const mostWaitingCalls = 1000
/** More would stand in the database's queue before everybody else. */
const mostUnorderedAtOnce = 4
const mostWaitingBytes = { visitor: 16 * longestOfVisitor, signedIn: 2 * longestMessage }
const mostUnsentBytes = 64 * 1024 * 1024
const deepest = 60

/** One page: its calls in the order sent, its subscriptions, and who is signed in there. */
export class Connection {
  readonly id = randomUUID()
  readonly identity: Identity
  /** The account that this page has just signed up, and that no role belongs to yet, with its password as stored. */
  signedUp?: Pick<Account, '_id' | 'password'>
  private readonly subscriptions = new Map<number, Subscription>()
  private readonly send: (frame: string) => void
  private outgoing: string[] = []
  private turn: Promise<void> = Promise.resolve()
  private readonly unordered = new Map<Method['unordered'], Places>()
  /** Those that have not been answered yet. */
  private readonly calls = new Set<Promise<void>>()
  /** Of the messages that wait for their turn, or for their answer. */
  private waitingBytes = 0
  private isFinishing = false
  private unsettled = new Set<Promise<void>>()

  constructor(
    private readonly socket: WebSocket,
    readonly address: string,
    private readonly services: Services,
    private readonly declarations: Declarations,
  ) {
    this.send = sender(socket)
    this.identity = new Identity(services, {
      changed: () => this.refreshSubscriptions(),
      settling: (work) => this.settling(work),
      // The page comes back by itself, and signs in anew.
      lost: () => socket.terminate(),
    })
    socket.on('message', (data: Buffer) => this.admit(data))
    socket.on('error', () => socket.terminate())
    socket.on('close', () => this.end())
  }

  /** Calls under way finish and are answered; new ones are not begun. */
  async finish(): Promise<void> {
    this.isFinishing = true
    await Promise.all(this.calls)
    this.end()
    this.flush()
    this.socket.close(1001)
    // The answers are on their way until the page has closed its end.
    for (let waits = 0; this.socket.readyState !== this.socket.CLOSED && waits < 100; waits++) await pause(10)
  }

  private end(): void {
    this.identity.close()
    for (const subscription of this.subscriptions.values()) subscription.close()
    this.subscriptions.clear()
  }

  /** What a page sends stays in memory until it has been dealt with, so there is only so much room for it. */
  private admit(data: Buffer): void {
    if (this.isFinishing) return
    const isVisitor = this.identity.caller.kind === 'visitor'
    const start = data.toString('latin1', 0, 30)
    if (isVisitor && data.length > longestOfVisitor) return this.misunderstood(start, { refused: tooLong })
    if (this.waitingBytes + data.length > mostWaitingBytes[isVisitor ? 'visitor' : 'signedIn']) {
      // Only a call can be refused. A page that has lost anything else comes back by itself.
      return start.startsWith('["call"') ? this.misunderstood(start, tooMany) : this.socket.terminate()
    }
    const bytes = data.length
    this.waitingBytes += bytes
    void Promise.resolve(this.receive(data.toString())).then(() => (this.waitingBytes -= bytes))
  }

  /** Settles when the message has been dealt with. */
  private receive(text: string): Promise<void> | void {
    const message = parse(text)
    const [kind, id, name, args, seed, again] = Array.isArray(message) ? (message as unknown[]) : []
    if (kind === 'ping') return this.post('["pong"]')
    if (!isCount(id)) return this.misunderstood(text)
    if (kind === 'close') return this.closeSubscription(id)
    if (typeof name !== 'string' || !Array.isArray(args)) return this.misunderstood(text)
    if (kind === 'open') return this.open(id, name, args)
    if (kind === 'call') return this.call(id, name, args, isSeed(seed) ? { seed, isRepeated: again === true } : {})
  }

  /** Whoever made the call still learns that it has failed. */
  private misunderstood(text: string, refusal: Refused = { refused: invalid }): void {
    const id = /^\["call",(\d{1,15})\b/.exec(text)?.[1]
    if (id) this.post(messageOf(Number(id), refusal))
  }

  private closeSubscription(id: number): void {
    this.subscriptions.get(id)?.close()
    this.subscriptions.delete(id)
  }

  private call(id: number, name: string, args: unknown[], sending: Sending): Promise<void> | void {
    const method = own(this.declarations.methods, name)
    const answer = () => this.answer(id, name, method, args, sending)
    if (this.calls.size >= mostWaitingCalls) return this.post(messageOf(id, tooMany))
    const begin = method?.unordered ? () => this.placesOf(method).run(answer) : answer
    const answered = this.turn.then(begin).then(() => void this.calls.delete(answered))
    this.calls.add(answered)
    if (!method?.unordered) this.turn = answered
    return answered
  }

  private placesOf({ unordered: kind }: Method): Places {
    const places = this.unordered.get(kind) ?? new Places(mostUnorderedAtOnce)
    this.unordered.set(kind, places)
    return places
  }

  private async answer(
    id: number,
    name: string,
    method: Method | undefined,
    args: unknown[],
    { seed, isRepeated = false }: Sending,
  ): Promise<void> {
    // Calls that have not begun end with their socket.
    if (this.socket.readyState !== this.socket.OPEN) return
    const { caller } = this.identity
    const run = (whole: Whole) => {
      if (!method) throw new Refusal('Esta operación no existe.')
      if (!admits(method.who, caller)) throw notAllowed()
      const context = Object.assign(whole, { caller, connection: this, newId: ids(seed) })
      return method.run(context, ...(check(method.args, args) as never[]))
    }
    const account = caller.kind === 'visitor' ? '' : caller.accountId
    const key = seed && !method?.anew ? `${account} ${name} ${seed}` : undefined
    const outcome = await once(this.services, { key, isRepeated, run, refusalOf: (error) => refusalOf(error, name) })
    // What the method changed has reached this page's subscriptions before the answer.
    while (this.unsettled.size) await Promise.all(this.unsettled)
    this.post(messageOf(id, outcome))
    this.flush()
  }

  private open(id: number, name: string, args: unknown[]): Promise<void> | void {
    const publication = own(this.declarations.publications, name)
    let checked: unknown[] | undefined
    try {
      checked = publication && check(publication.args, args)
    } catch {
      checked = undefined
    }
    if (!publication || !checked || this.subscriptions.size >= mostSubscriptions || this.subscriptions.has(id)) {
      return this.post(`["ready",${id},[]]`)
    }
    const subscription = new Subscription(id, publication, checked, this.services, {
      post: (message) => this.post(message),
      settling: (work) => this.settling(work),
      context: () => {
        const { caller } = this.identity
        return admits(publication.who, caller) ? { ...this.services, caller } : undefined
      },
    })
    this.subscriptions.set(id, subscription)
    // Calls sent before it, a sign-in above all, decide what it gives.
    this.turn = this.turn.then(() => this.settling(subscription.refresh()))
    return this.turn
  }

  private refreshSubscriptions(): void {
    for (const subscription of this.subscriptions.values()) this.settling(subscription.refresh())
  }

  private settling(work: Promise<void>): void {
    const settled = work
      .catch((error: unknown) => console.error('Suscripción:', error))
      .finally(() => this.unsettled.delete(settled))
    this.unsettled.add(settled)
  }

  private post(message: string): void {
    if (!this.outgoing.length) queueMicrotask(() => this.flush())
    this.outgoing.push(message)
  }

  /** Everything that belongs together reaches the page at once. */
  private flush(): void {
    if (!this.outgoing.length) return
    const frame = `[${this.outgoing.join(',')}]`
    this.outgoing = []
    if (this.socket.readyState !== this.socket.OPEN) return
    if (this.socket.bufferedAmount > mostUnsentBytes) return this.socket.terminate()
    this.send(frame)
  }
}

const own = <T>(record: Record<string, T>, name: string): T | undefined =>
  Object.hasOwn(record, name) ? record[name] : undefined

function check(schemas: z.ZodType[], args: unknown[]): unknown[] {
  if (args.length > schemas.length) throw new Refusal(invalid)
  return schemas.map((schema, index) => schema.parse(args[index]))
}

function messageOf(id: number, outcome: Outcome): string {
  if ('refused' in outcome) {
    return `["refused",${id},${JSON.stringify(outcome.refused)}${outcome.isPassing ? ',true' : ''}]`
  }
  return outcome.answer === undefined ? `["answer",${id}]` : `["answer",${id},${outcome.answer}]`
}

function refusalOf(error: unknown, name: string): Refused {
  if (error instanceof Refusal) return { refused: error.reason }
  if (error instanceof z.ZodError) return { refused: invalid }
  if (error instanceof Taken) return { refused: 'Ya existe.' }
  console.error(`${name}:`, error)
  return { refused: 'Algo ha ido mal. Inténtalo de nuevo.', isPassing: true }
}

/** The page and the server count the same ids from one seed. */
function ids(seed?: string): () => string {
  if (!seed) return newId
  let count = 0
  return () => `${seed}${count++ || ''}`
}

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0
const isSeed = (value: unknown): value is string => typeof value === 'string' && /^\w{10,30}$/.test(value)

/** The message, or nothing when it is no JSON or nested beyond all use. */
function parse(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text)
    return text.length > deepest && depth(value) > deepest ? undefined : value
  } catch {
    return undefined
  }
}

function depth(value: unknown): number {
  let levels = 0
  for (let level = [value]; level.length && levels <= deepest; levels++) {
    level = level.flatMap((item) => (typeof item === 'object' && item !== null ? Object.values(item) : []))
  }
  return levels
}
