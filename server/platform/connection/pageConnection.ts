import { setTimeout as pause } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { z } from 'zod'
import { notAllowed, Refusal, visitor } from '@/both/platform/caller'
import {
  fromServer, longestMessage, longestOfVisitor, longestUsual, marksOf, tooLong,
} from '@/both/platform/protocol'
import { now } from '@/collections/types'
import { upToFirstIssue } from '../arguments'
import type { Account } from '../database/documents/types'
import { DatabaseLost } from '../database/engines/database'
import { Duplicate, newId } from '../database/store'
import { admits, type Method, type Publication } from '../declare'
import { NoRoom } from '../diskSpace'
import { ofPage } from '../limits/concurrency'
import { Conduct } from '../limits/conduct'
import { TooOften } from '../limits/limits'
import { usageOf } from '../limits/usage'
import { during, type Requester, resume, type Work } from '../limits/work'
import { Subscription } from '../live/subscription'
import { once, type Outcome, type Refused } from '../once'
import { report } from '../report'
import { KeyedSemaphore } from '../semaphore'
import type { Services } from '../services'
import type { TransactionContext } from '../transaction'
import { CallOrder } from './callOrder'
import type { ConnectedPages } from './connectedPages'
import { Identity } from './identity'
import { contentOf, headingOf } from './message'
import { readInTurn, Sender } from './wire'

export interface Declarations {
  methods: Record<string, Method>
  publications: Record<string, Publication>
}

const invalid: Refused = {
  refused: 'No podemos aceptarlo así. Revisa si algo es demasiado largo, o recarga la página.',
}
const tooMany: Refused = {
  refused: 'Demasiadas peticiones a la vez. Vuelve a intentarlo en un momento.',
  isPassing: true,
}
const mostSubscriptions = 200
/** Bytes of memory that a subscription takes, even without any documents. */
const weightOfSubscription = 9000
/** Bytes of memory that a waiting message takes, besides its text. */
const weightOfMessage = 1000
const mostWaitingBytes = { visitor: 16 * longestOfVisitor, signedIn: 2 * longestMessage }
/** Characters. Longer messages are sent at once, without waiting for others. */
const longestOfMany = 256 * 1024
/** Bytes that may wait to be sent before the connection is closed. Visitors only get a trainer's brand and offers. */
const mostUnsentBytes = { visitor: 4 * 1024 * 1024, signedIn: 64 * 1024 * 1024 }

/** The connection of a page, with its calls in the order sent, its subscriptions, and who is signed in there. */
export class PageConnection {
  readonly address: string
  readonly identity: Identity
  readonly gone: Promise<undefined>
  /** The account of an unfinished sign-up on this page, with its stored password hash. */
  signedUp?: Pick<Account, '_id' | 'password'>
  private readonly subscriptions = new Map<number, Subscription>()
  private readonly sender: Sender
  private outgoing: string[] = []
  private turn: Promise<void> = Promise.resolve()
  private readonly callOrder = new CallOrder()
  private readonly unordered = new KeyedSemaphore(ofPage.unorderedCalls)
  /** Creates the counter for the resources that a call uses. */
  private usage: ReturnType<typeof usageOf>
  private readonly conduct: Conduct
  /** Calls without an answer. */
  private readonly calls = new Set<Promise<void>>()
  /** The texts of calls that have not begun. */
  private readonly waiting = new Set<{ text: string }>()
  /** Bytes of the messages that wait for their turn, or for their answer. */
  private waitingBytes = 0
  private isFinishing = false
  private unsettled = new Set<Promise<void>>()

  constructor(
    private readonly socket: WebSocket,
    private readonly requester: Requester,
    private readonly connectedPages: ConnectedPages,
    private readonly services: Services,
    private readonly declarations: Declarations,
  ) {
    const { address } = requester
    this.address = address
    this.sender = new Sender(socket, requester)
    this.conduct = new Conduct(services.limits, address)
    this.usage = usageOf(services.limits, visitor, address)
    this.identity = new Identity(services, {
      changed: () => {
        const { caller } = this.identity
        const account = 'accountId' in caller ? caller.accountId : undefined
        this.usage = usageOf(services.limits, caller, address)
        requester.account = account
        this.conduct.signedIn(account)
        this.refreshSubscriptions()
      },
      settling: (work) => this.settling(work),
      // The page reconnects by itself, and signs in again.
      lost: () => socket.terminate(),
    })
    readInTurn(socket, requester)
    socket.on('message', (data: Buffer) => this.admit(data))
    socket.on('error', () => socket.terminate())
    socket.on('close', () => this.end())
    this.gone = new Promise((resolve) => void socket.once('close', () => resolve(undefined)))
  }

  /** Closes the connection after all pending calls were answered. New messages are ignored. */
  async finish(): Promise<void> {
    this.isFinishing = true
    await Promise.all(this.calls)
    this.end()
    this.flush()
    await this.sender.finish()
    this.socket.close(1001)
    // Until the page has closed its side too, answers may still be on their way.
    for (let waits = 0; this.socket.readyState !== this.socket.CLOSED && waits < 100; waits++) await pause(10)
  }

  private end(): void {
    this.identity.close()
    for (const subscription of this.subscriptions.values()) subscription.close()
    this.subscriptions.clear()
    // Deletes the texts of waiting calls, which would fill the memory: they may wait long, as for a password hash.
    for (const message of this.waiting) message.text = ''
  }

  private get kind(): 'visitor' | 'signedIn' {
    return this.identity.caller.kind === 'visitor' ? 'visitor' : 'signedIn'
  }

  /** Accepts a message if there is room for it, since it stays in memory until it has been processed. */
  private admit(data: Buffer): void {
    if (this.isFinishing) return
    const { kind, id, name } = headingOf(data)
    if (kind === 'ping') return this.post(fromServer.pong())
    if (id === undefined) return
    if (kind === 'close') return this.giveUp(id)
    const isCall = kind === 'call'
    if (!isCall && kind !== 'open') return
    const method = isCall ? own(this.declarations.methods, name) : undefined
    const refuse = (refusal: Refused) => this.post(isCall ? messageOf(id, refusal) : fromServer.ready(id, []))
    const longest = this.kind === 'visitor' ? longestOfVisitor : method?.long ? longestMessage : longestUsual
    if (data.length > longest) return refuse({ refused: tooLong })
    const bytes = data.length + weightOfMessage
    if (this.waitingBytes + bytes > mostWaitingBytes[this.kind]) {
      // Only calls can be refused. After a lost subscription the page has to reconnect, which it does by itself.
      return isCall ? refuse(tooMany) : this.socket.terminate()
    }
    const text = data.toString()
    this.hold(bytes)
    const done = isCall ? this.call(id, name, method, text) : this.open(id, name, text)
    void Promise.resolve(done).then(() => this.hold(-bytes))
  }

  private hold(bytes: number): void {
    this.waitingBytes += bytes
    this.connectedPages.hold(this.socket, 'sent', bytes)
  }

  private countFollowed(bytes: number): void {
    this.connectedPages.hold(this.socket, 'followed', bytes)
  }

  private giveUp(id: number): void {
    this.callOrder.giveUp(id)
    this.subscriptions.get(id)?.close()
    this.subscriptions.delete(id)
  }

  private call(id: number, name: string, method: Method | undefined, text: string): Promise<void> | void {
    const message = { text }
    this.waiting.add(message)
    const answer = () => this.answer(id, name, method, message)
    const begin = method?.unordered ? () => this.unordered.run(String(method.unordered), answer) : answer
    const answered = this.turn.then(begin).then(() => void this.calls.delete(answered))
    this.calls.add(answered)
    if (!method?.unordered) this.turn = answered
    return answered
  }

  private get isThere(): boolean {
    return this.socket.readyState === this.socket.OPEN
  }

  private async answer(id: number, name: string, method: Method | undefined, message: { text: string }): Promise<void> {
    await resume({ name, requester: this.requester })
    this.waiting.delete(message)
    // Calls that have not begun are dropped with their connection.
    if (!this.isThere) return
    const bytes = message.text.length
    const refused = this.refusal(name, bytes)
    if (refused) return this.post(messageOf(id, refused))
    const content = contentOf(message.text)
    if (!content) {
      this.conduct.noteInvalid(bytes)
      return this.post(messageOf(id, invalid))
    }
    const { args, seed, isRepeated } = content
    // Deletes what is no longer needed: the call may wait long for a password hash, even after its page was closed.
    message.text = ''
    args.splice(method?.args.length ?? 0)
    const { caller } = this.identity
    const at = now()
    const usage = this.usage()
    const run = (whole: TransactionContext) => {
      if (!method) throw new Refusal('La app se ha actualizado. Recarga la página y vuelve a intentarlo.')
      if (!admits(method.who, caller)) throw notAllowed()
      if (typeof method.unordered === 'string') whole.unit.ask(method.unordered)
      const context = Object.assign(whole, { caller, connection: this, ...marksOf(seed ?? newId(), at) })
      return method.run(context, ...(check(method.args, args) as never[]))
    }
    const account = caller.kind === 'visitor' ? '' : caller.accountId
    const key = seed && !method?.anew ? `${account} ${name} ${seed}` : undefined
    const refusal = (error: unknown) => {
      if (error instanceof z.ZodError) this.conduct.noteInvalid(bytes)
      return refusalOf(error, name)
    }
    const isShared = !!account && !method?.fleeting
    const take = () => once(this.services, { key, isRepeated, isShared, usage, run, refusalOf: refusal })
    const keepsPlace = key && !method?.unordered && !method?.fleeting
    const outcome = await (keepsPlace ? this.callOrder.run(id, take) : take())
    // Before the answer, the page's subscriptions get the changes that the method has made.
    while (this.unsettled.size) await Promise.all(this.unsettled)
    this.post(messageOf(id, outcome))
  }

  /** Returns why a message is refused without being parsed, if so. */
  private refusal(name: string, bytes: number): Refused | undefined {
    try {
      this.conduct.check(name, bytes)
    } catch (error) {
      return refusalOf(error, name)
    }
  }

  /** Returns the arguments for a publication, or `undefined` if they are invalid. */
  private argumentsOf({ args }: Publication, work: Work, text: string): unknown[] | undefined {
    return during(work, () => {
      const content = contentOf(text)
      try {
        if (content) return check(args, content.args)
      } catch {
        // Invalid arguments are answered with an empty list.
      }
      this.conduct.noteInvalid(text.length)
    })
  }

  private open(id: number, name: string, text: string): Promise<void> | void {
    const publication = own(this.declarations.publications, name)
    const work = { name, requester: this.requester }
    const bytes = text.length
    const refusal = () => this.refusal(name, bytes)
    // While calls are pending, one may be a sign-in. Then the refusal is decided when the subscription's turn comes.
    const refused = this.calls.size ? undefined : refusal()
    if (refused) return this.post(messageOf(id, refused))
    const hasRoom = this.subscriptions.size < mostSubscriptions && !this.subscriptions.has(id)
    const checked = publication && hasRoom && this.argumentsOf(publication, work, text)
    if (!checked) return this.post(fromServer.ready(id, []))
    const subscription = new Subscription(id, publication, checked, this.services, {
      post: (message) => this.post(message),
      settling: (work) => this.settling(work),
      inTurn: (read) => this.connectedPages.limitReading(this.requester, read),
      hold: (held) => this.countFollowed(held),
      weight: weightOfSubscription + bytes,
      work,
      isAdmitted: () => admits(publication.who, this.identity.caller),
      refusal,
      context: () => ({ caller: this.identity.caller, ...this.services }),
    })
    this.subscriptions.set(id, subscription)
    // Waits for earlier calls, which decide what the subscription gives, a sign-in above all.
    this.turn = this.turn.then(() => this.settling(subscription.refresh()))
    return this.turn
  }

  private refreshSubscriptions(): void {
    for (const subscription of this.subscriptions.values()) {
      // Subscriptions that have not begun will read for the person who is signed in by then.
      if (subscription.hasBegun) this.settling(subscription.refresh())
    }
  }

  private settling(work: Promise<void>): void {
    const settled = work
      .catch((error: unknown) => report('Suscripción', error))
      .finally(() => this.unsettled.delete(settled))
    this.unsettled.add(settled)
  }

  private post(message: string): void {
    // Waits for the end of this turn of the event loop, so that a call's changes are sent together with its answer.
    if (!this.outgoing.length) setImmediate(() => this.flush())
    this.outgoing.push(message)
    // Large messages are sent one by one. Together they would hold up everybody.
    if (message.length > longestOfMany) this.flush()
  }

  /** Sends all collected messages as one, so that they reach the page at the same time. */
  private flush(): void {
    if (!this.outgoing.length) return
    const frame = `[${this.outgoing.join(',')}]`
    this.outgoing = []
    if (!this.isThere) return
    if (this.socket.bufferedAmount > mostUnsentBytes[this.kind]) return this.socket.terminate()
    this.countFollowed(frame.length)
    this.sender.send(frame, () => this.countFollowed(-frame.length))
  }
}

const own = <T>(record: Record<string, T>, name: string): T | undefined =>
  Object.hasOwn(record, name) ? record[name] : undefined

/** Parses arguments. Additional ones are ignored, like unknown fields: the page may already be of the next version. */
const check = (schemas: z.ZodType[], args: unknown[]): unknown[] =>
  schemas.map((schema, index) => schema.parse(args[index], upToFirstIssue))

function messageOf(id: number, outcome: Outcome): string {
  if (!('refused' in outcome)) return fromServer.answer(id, outcome.answer)
  const { refused, isPassing, wait, kind } = outcome
  return fromServer.refused(id, refused, isPassing, wait, kind)
}

function refusalOf(error: unknown, name: string): Refused {
  if (error instanceof TooOften) return { refused: error.reason, isPassing: true, wait: error.wait }
  if (error instanceof NoRoom) return { refused: error.reason, isPassing: true }
  if (error instanceof Refusal) return { refused: error.reason, kind: error.kind }
  if (error instanceof z.ZodError) return invalid
  if (error instanceof Duplicate) return { refused: 'Ya existe.' }
  report(name, error)
  const isFault = !(error instanceof DatabaseLost)
  return { refused: 'Algo ha ido mal. Inténtalo de nuevo.', isPassing: true, isFault }
}
