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
import { during, goOn, type Requester, type Work } from '../limits/work'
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
/** What following takes, in bytes, however little there is to follow. */
const weightOfSubscription = 9000
/** What it takes to let a message wait, in bytes, however short it is. */
const weightOfMessage = 1000
const mostWaitingBytes = { visitor: 16 * longestOfVisitor, signedIn: 2 * longestMessage }
/** Characters of a message that takes others along. */
const longestOfMany = 256 * 1024
/** Visitors see a trainer's brand and offers. */
const mostUnsentBytes = { visitor: 4 * 1024 * 1024, signedIn: 64 * 1024 * 1024 }

/** The connection of one page: its calls in the order sent, its subscriptions, and who is signed in there. */
export class PageConnection {
  readonly address: string
  readonly identity: Identity
  readonly gone: Promise<undefined>
  /** The account that this page has just signed up, and that no role belongs to yet, with its password as stored. */
  signedUp?: Pick<Account, '_id' | 'password'>
  private readonly subscriptions = new Map<number, Subscription>()
  private readonly sender: Sender
  private outgoing: string[] = []
  private turn: Promise<void> = Promise.resolve()
  private readonly callOrder = new CallOrder()
  private readonly unordered = new KeyedSemaphore(ofPage.unorderedCalls)
  /** What its next call uses. */
  private usage: ReturnType<typeof usageOf>
  private readonly conduct: Conduct
  /** Those that have not been answered yet. */
  private readonly calls = new Set<Promise<void>>()
  /** The texts of those that have not begun. */
  private readonly waiting = new Set<{ text: string }>()
  /** Of the messages that wait for their turn, or for their answer. */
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
      // The page comes back by itself, and signs in anew.
      lost: () => socket.terminate(),
    })
    readInTurn(socket, requester)
    socket.on('message', (data: Buffer) => this.admit(data))
    socket.on('error', () => socket.terminate())
    socket.on('close', () => this.end())
    this.gone = new Promise((resolve) => void socket.once('close', () => resolve(undefined)))
  }

  /** Calls under way finish and are answered; new ones are not begun. */
  async finish(): Promise<void> {
    this.isFinishing = true
    await Promise.all(this.calls)
    this.end()
    this.flush()
    await this.sender.finish()
    this.socket.close(1001)
    // The answers are on their way until the page has closed its end.
    for (let waits = 0; this.socket.readyState !== this.socket.CLOSED && waits < 100; waits++) await pause(10)
  }

  private end(): void {
    this.identity.close()
    for (const subscription of this.subscriptions.values()) subscription.close()
    this.subscriptions.clear()
    // Their turn may come late: behind a hash, what pages that have gone left would fill the memory.
    for (const message of this.waiting) message.text = ''
  }

  private get kind(): 'visitor' | 'signedIn' {
    return this.identity.caller.kind === 'visitor' ? 'visitor' : 'signedIn'
  }

  /** What a page sends stays in memory until it has been dealt with, so there is only so much room for it. */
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
      // Only a call can be refused. A page that has lost anything else comes back by itself.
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

  private follow(bytes: number): void {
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
    await goOn({ name, requester: this.requester })
    this.waiting.delete(message)
    // Calls that have not begun end with their socket.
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
    // It may wait long for a hash, also after its page has gone: what nobody reads of it would fill the memory.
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
    // What the method changed has reached this page's subscriptions before the answer.
    while (this.unsettled.size) await Promise.all(this.unsettled)
    this.post(messageOf(id, outcome))
  }

  /** Why a message is not even looked at. */
  private refusal(name: string, bytes: number): Refused | undefined {
    try {
      this.conduct.check(name, bytes)
    } catch (error) {
      return refusalOf(error, name)
    }
  }

  /** What a page gives a publication, unless it is invalid. */
  private argumentsOf({ args }: Publication, work: Work, text: string): unknown[] | undefined {
    return during(work, () => {
      const content = contentOf(text)
      try {
        if (content) return check(args, content.args)
      } catch {
        // It is told like an empty list.
      }
      this.conduct.noteInvalid(text.length)
    })
  }

  private open(id: number, name: string, text: string): Promise<void> | void {
    const publication = own(this.declarations.publications, name)
    const work = { name, requester: this.requester }
    const bytes = text.length
    const refusal = () => this.refusal(name, bytes)
    // Whoever is still signing in is judged in his turn.
    const refused = this.calls.size ? undefined : refusal()
    if (refused) return this.post(messageOf(id, refused))
    const hasRoom = this.subscriptions.size < mostSubscriptions && !this.subscriptions.has(id)
    const checked = publication && hasRoom && this.argumentsOf(publication, work, text)
    if (!checked) return this.post(fromServer.ready(id, []))
    const subscription = new Subscription(id, publication, checked, this.services, {
      post: (message) => this.post(message),
      settling: (work) => this.settling(work),
      inTurn: (read) => this.connectedPages.readInTurn(this.requester, read),
      hold: (held) => this.follow(held),
      weight: weightOfSubscription + bytes,
      work,
      isAdmitted: () => admits(publication.who, this.identity.caller),
      refusal,
      context: () => ({ caller: this.identity.caller, ...this.services }),
    })
    this.subscriptions.set(id, subscription)
    // Calls sent before it, a sign-in above all, decide what it gives.
    this.turn = this.turn.then(() => this.settling(subscription.refresh()))
    return this.turn
  }

  private refreshSubscriptions(): void {
    for (const subscription of this.subscriptions.values()) {
      // One whose turn has yet to come may stand behind another sign-in, and begins with whoever is there then.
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
    // An answer that follows takes along what belongs to it.
    if (!this.outgoing.length) setImmediate(() => this.flush())
    this.outgoing.push(message)
    // Together the large ones would hold up everybody.
    if (message.length > longestOfMany) this.flush()
  }

  /** Everything that belongs together reaches the page at once. */
  private flush(): void {
    if (!this.outgoing.length) return
    const frame = `[${this.outgoing.join(',')}]`
    this.outgoing = []
    if (!this.isThere) return
    if (this.socket.bufferedAmount > mostUnsentBytes[this.kind]) return this.socket.terminate()
    this.follow(frame.length)
    this.sender.send(frame, () => this.follow(-frame.length))
  }
}

const own = <T>(record: Record<string, T>, name: string): T | undefined =>
  Object.hasOwn(record, name) ? record[name] : undefined

/** Like fields that it does not know, those at the end are left out: the page may be of the next version already. */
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
