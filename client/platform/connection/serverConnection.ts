import type { RefusalKind } from '@/both/platform/caller'
import {
  type FromPage, type FromServer, keptDays, longestHold, longestMessage, outcomeUnknown, type Sets, tooLong,
} from '@/both/platform/protocol'
import type { Cache } from './cache'
import { decompressor } from './decompressor'

/** A failed call. People read the `reason`. */
export class CallError extends Error {
  constructor(
    readonly reason: string,
    /** True if the call has not failed, but waits on the device for its owner's next sign-in. */
    readonly isPutBy = false,
    readonly kind?: RefusalKind,
  ) {
    super(reason)
  }
}

/** The part of the browser's `WebSocket` that is used here. */
interface Socket {
  binaryType?: string
  send(text: string): void
  close(): void
  addEventListener(type: 'open' | 'close', heard: () => void): void
  addEventListener(type: 'message', heard: (event: { data: string | ArrayBuffer }) => void): void
}

export interface Login {
  accountId: string
  token: string
}

interface Options {
  open(): Socket
  cache: Cache
  /** Returns the login that each new connection resumes. */
  login(): Login | undefined
  /** Called when the server says that the login has ended. */
  loginEnded(): void
  statusChanged?(online: boolean): void
}

/** A pending call. `place` adds it, `transmit` sends it, `lost` and `tryLater` repeat it, and `end` removes it. */
interface Call {
  name: string
  /** The message as it is sent the first time. */
  message: string
  /** The idempotency key. A call without one is sent only once. */
  seed?: string
  kept?: Kept
  answer(value: unknown): void
  refuse(error: CallError): void
  /** True while the server owes the answer. */
  isOut?: boolean
  /** The time of the first try, by this page or an earlier one. */
  sentAt?: number
  /** The account that was signed in at the last try. The server recognises a repeated call only from the same one. */
  accountId?: string
  /** The number of connections lost before the answer, and of temporary refusals. */
  losses: number
  refusals: number
  /** The timer of the next try. */
  pause?: ReturnType<typeof setTimeout>
}

/** A call that is stored on the device, as far as the connection needs to know it. */
interface Kept {
  accountId: string
  /** The time of the first try, if an earlier page has made it. */
  sentAt?: number
  /** True for a call of an earlier page. Nobody waits for its answer here, so it is tried without end. */
  isLeft: boolean
  /** Called before each try, with the time of the first. */
  sent(at: number): void
}

/** The content of a subscription on the device. */
interface OnDevice {
  earlier: Promise<Sets | undefined>
  /** Called when `earlier` is in the cache, because the server has not answered yet. */
  shown(): void
  begin(subscription: number): void
  /** Stores the content right after an answer, since the page may end at any moment. Later changes can wait a bit. */
  keep(): void
  /** Called before the documents leave the cache. */
  end(): void
}

interface Opened {
  name: string
  args: readonly unknown[]
  isAnswered?: boolean
  device?: OnDevice
  ready(): void
  refused?(reason: string): void
  /** Called when the documents leave the cache until the server answers again. */
  emptied?(): void
}

const textOf = (message: FromPage) => JSON.stringify(message)
const signsIn = ({ name }: Call) => name === 'resume' || name === 'login'
const kindOf = ({ kept }: Call) => (kept ? 'kept' : 'fleeting')

/**
 * Milliseconds in which a call may be repeated: a little less than the server remembers it. Fleeting ones, such as
 * payments, have less time: nobody expects them days later.
 */
const remembered = { kept: (keptDays * 24 - 1) * 3_600_000, fleeting: 23 * 3_600_000 }
/** Lost connections after which a call is given up, because it may be their cause. */
const mostLosses = 8
/** Tries while the server has trouble: for two minutes, or for a few seconds if somebody waits. */
const mostRefusals = { kept: 8, fleeting: 3 }
/** Milliseconds that all of these tries take. If the server asks for a longer pause, the call is refused at once. */
const longestTrying = { kept: longestHold, fleeting: 7000 }
const longestWait = 10_000
const longestPause = 30_000
const pingAfter = 20_000
const answerTimeout = 8_000
/** Milliseconds to wait if the connection is probably dead, and before the first ping while a call is pending. */
const shortTimeout = 2_000
/** Bytes per millisecond on a bad connection, where a ping has to wait for what was sent before it. */
const slowest = 10

/** A character takes three bytes at most, so most messages need not be measured. */
const isTooLong = (message: string) => 3 * message.length > longestMessage && new Blob([message]).size > longestMessage

/**
 * The page's connection to the server, with a heartbeat. It reconnects with exponential backoff, resumes the login and
 * renews all subscriptions.
 */
export class ServerConnection {
  private socket?: Socket
  private online = false
  /** True from the loss of a connection until the next message from the server. */
  private isSilent = false
  private failures = 0
  private retry?: ReturnType<typeof setTimeout>
  private heartbeat?: ReturnType<typeof setTimeout>
  private stopped = false
  private lastSign = 0
  /** Characters sent since `lastSign`. */
  private sentSinceSign = 0
  private isPinged = false
  /** The stored call that is repeated after a temporary refusal. Later ones wait: the server keeps their order. */
  private retried = Infinity
  /** The id of the latest call that signs in. */
  private signIn = 0
  private count = 0
  private readonly calls = new Map<number, Call>()
  private readonly opened = new Map<number, Opened>()
  private readonly signWaiters: (() => void)[] = []

  constructor(private readonly options: Options) {
    this.connect()
  }

  /**
   * Calls a method of the server. `seed` is the idempotency key: a call that is repeated because its answer was lost
   * takes effect once. The ids of new documents begin with it, so the optimistic ones are the same as the server's.
   */
  call(name: string, args: readonly unknown[], seed?: string, kept?: Kept): Promise<unknown> {
    return new Promise((answer, refuse) => this.place({ name, seed, kept, answer, refuse }, args))
  }

  /**
   * Subscribes to a publication, and returns a function that ends the subscription. What the device has stored shows
   * until the server answers. A refused subscription may still become `ready` on a later connection.
   */
  open(
    name: string, args: readonly unknown[], ready: () => void, refused?: (reason: string) => void, device?: OnDevice,
    emptied?: () => void,
  ): () => void {
    const id = ++this.count
    const opened: Opened = { name, args, ready, refused, device, emptied }
    this.opened.set(id, opened)
    device?.begin(id)
    void device?.earlier.then((sets) => {
      if (!sets || opened.isAnswered || this.opened.get(id) !== opened) return
      this.options.cache.replace(id, sets, { isEarlier: true })
      device.shown()
    })
    if (this.online) this.socket?.send(textOf(['open', id, name, args]))
    return () => {
      if (!this.opened.delete(id)) return
      if (this.online) this.socket?.send(textOf(['close', id]))
      device?.end()
      this.options.cache.replace(id, [])
    }
  }

  /** Tries again at once, for example when a phone has woken up. */
  reconnect(): void {
    this.failures = 0
    // A longer silence means that the timers were stopped, as on a phone in a pocket.
    const hasSlept = Date.now() - this.lastSign > pingAfter + answerTimeout
    if (this.online) this.ping(hasSlept ? shortTimeout : answerTimeout)
    else this.connect()
  }

  /**
   * Checks the connection when the device reports that it is offline: the server has a second to answer. Waits a
   * moment first, since a message that has already reached the device would count as the answer.
   */
  doubt(): void {
    setTimeout(() => this.online && this.ping(1000), 100)
  }

  /**
   * Signs out: unsent calls stay on the device, and the documents leave the cache. For the server this connection still
   * belongs to the person who has left, so a new one is made.
   */
  leave(): void {
    this.drop()
    for (const id of this.calls.keys()) this.giveUp(id, true)
    for (const [id, opened] of this.opened) {
      opened.isAnswered = true
      opened.emptied?.()
      this.options.cache.replace(id, [])
    }
    this.connect()
  }

  /** Resolves at the next message from the server: a dead connection may go unnoticed for a while. */
  nextSign(): Promise<void> {
    return new Promise((resolve) => this.signWaiters.push(resolve))
  }

  stop(): void {
    this.stopped = true
    clearTimeout(this.retry)
    clearTimeout(this.heartbeat)
    this.socket?.close()
  }

  private connect(): void {
    clearTimeout(this.retry)
    this.socket?.close()
    const socket = this.options.open()
    this.socket = socket
    // An old socket still reports its end when a new one is in its place.
    const current = (act: () => void) => () => void (this.socket === socket && act())
    socket.addEventListener('open', current(() => this.begin()))
    socket.addEventListener('close', current(() => this.lost()))
    socket.binaryType = 'arraybuffer'
    const take = decompressor((message) => {
      if (this.socket === socket) this.receive(JSON.parse(message) as FromServer[])
    }, current(() => this.drop()))
    socket.addEventListener('message', ({ data }) => {
      // A chunk may not complete a message, but shows that the server is there.
      if (this.socket === socket) this.receive([])
      take(data)
    })
    this.expectSign()
  }

  private begin(): void {
    this.online = true
    this.lastSign = Date.now()
    this.sentSinceSign = 0
    // Some networks accept the connection but carry no data, so only an answer counts.
    this.ping(answerTimeout)
    const login = this.options.login()
    if (login) this.resume(login)
    for (const [id, { name, args }] of this.opened) this.socket?.send(textOf(['open', id, name, args]))
    this.transmitWaiting()
  }

  private resume({ accountId, token }: Login): void {
    const answer = (holds: unknown) => void (holds || this.options.loginEnded())
    // The server has trouble, but the login has not ended: waiting calls must not be sent as those of a visitor.
    this.place({ name: 'resume', answer, refuse: () => this.drop() }, [accountId, token])
  }

  private lost(): void {
    this.socket = undefined
    clearTimeout(this.heartbeat)
    if (this.online) this.options.statusChanged?.(false)
    this.online = false
    this.isSilent = true
    for (const [id, call] of this.calls) {
      if (!call.isOut) continue
      call.isOut = false
      if (!call.seed || this.stopped || call.losses++ >= mostLosses) this.giveUp(id)
    }
    if (this.stopped) return
    const wait = Math.min(250 * 2 ** this.failures++, longestWait)
    this.retry = setTimeout(() => this.connect(), wait * (0.75 + Math.random() / 2))
  }

  private noteMessage(): void {
    this.options.statusChanged?.(true)
    this.lastSign = Date.now()
    for (const tell of this.signWaiters.splice(0)) tell()
    this.sentSinceSign = 0
    this.isPinged = false
    this.schedulePing()
    if (!this.isSilent) return
    this.isSilent = false
    this.transmitWaiting()
  }

  /** Schedules the next ping: soon while a call waits for its answer, and otherwise after a longer silence. */
  private schedulePing(): void {
    clearTimeout(this.heartbeat)
    const isAwaited = [...this.calls.values()].some(({ isOut }) => isOut)
    const within = isAwaited ? 2 * shortTimeout : answerTimeout
    this.heartbeat = setTimeout(() => this.ping(within), isAwaited ? shortTimeout : pingAfter)
  }

  private ping(within: number): void {
    this.isPinged = true
    this.socket?.send(textOf(['ping']))
    this.expectSign(within + this.sentSinceSign / slowest)
  }

  /** Gives up the connection if the server stays silent. Browsers would wait for minutes. */
  private expectSign(within = answerTimeout): void {
    clearTimeout(this.heartbeat)
    this.heartbeat = setTimeout(() => this.drop(), within)
  }

  /** Closes the connection, unless it is lost already, as when a sign-in fails because of that. */
  private drop(): void {
    const { socket } = this
    if (!socket) return
    this.lost()
    socket.close()
  }

  private receive(messages: FromServer[]): void {
    this.noteMessage()
    this.failures = 0
    const { cache } = this.options
    for (const message of messages) {
      switch (message[0]) {
        case 'set':
          cache.set(message[1], message[2], message[3])
          break
        case 'edit':
          cache.edit(message[1], message[2], message[3], message[4])
          break
        case 'gone':
          cache.drop(message[1], message[2], message[3])
          break
        case 'ready': {
          const opened = this.opened.get(message[1])
          if (!opened) break
          opened.isAnswered = true
          cache.replace(message[1], message[2])
          opened.device?.keep()
          opened.ready()
          break
        }
        case 'answer':
          this.end(message[1], (call) => call.answer(message[2]))
          break
        case 'refused': {
          const opened = this.opened.get(message[1])
          if (opened) opened.refused?.(message[2])
          else if (!message[3] || !this.tryLater(message[1], message[4])) {
            this.end(message[1], (call) => call.refuse(new CallError(message[2], false, message[5])))
          }
        }
      }
    }
  }

  /** Adds a call. The methods below are in the order in which a call passes through them. */
  private place(given: Pick<Call, 'name' | 'seed' | 'kept' | 'answer' | 'refuse'>, args: readonly unknown[]): void {
    const { name, seed, kept, refuse } = given
    const id = ++this.count
    const message = textOf(seed ? ['call', id, name, args, seed] : ['call', id, name, args])
    // The server would close the connection.
    if (isTooLong(message)) return refuse(new CallError(tooLong))
    this.calls.set(id, { ...given, message, sentAt: kept?.sentAt, losses: 0, refusals: 0 })
    this.transmit(id)
  }

  private transmitWaiting(): void {
    this.retried = Infinity
    for (const id of this.calls.keys()) this.transmit(id)
  }

  /** Sends a call, if that is possible now. Every try passes through here. */
  private transmit(id: number): void {
    const call = this.calls.get(id)
    if (!this.online || !call || call.isOut) return
    // All other calls wait for the answer to a sign-in: from visitors the server accepts only short messages.
    if (this.calls.get(this.signIn)?.isOut) return
    const { name, kept, message, sentAt = Date.now() } = call
    const accountId = this.options.login()?.accountId
    // The call's owner has signed out. The server would refuse it for good, so it waits for the next sign-in.
    if (kept && kept.accountId !== accountId) return this.giveUp(id, true)
    // The server may have executed the call, and would no longer recognise it.
    const isForgotten = sentAt + remembered[kindOf(call)] < Date.now()
    if (isForgotten || (call.losses && call.accountId !== accountId)) return this.giveUp(id)
    // Waits until a new connection has carried data, so that a dead network uses up no tries. The limit of tries is for
    // calls that crash the server.
    if (this.isSilent && name !== 'resume') return
    clearTimeout(call.pause)
    kept?.sent(sentAt)
    // `true` marks a repeated call, for which the server first looks up the stored outcome.
    this.socket?.send(call.sentAt ? `${message.slice(0, -1)},true]` : message)
    Object.assign(call, { isOut: true, sentAt, accountId })
    if (signsIn(call)) this.signIn = id
    this.sentSinceSign += message.length
    if (!this.isPinged) this.schedulePing()
  }

  /** Keeps a call for another try after a temporary refusal. False if it has to fail. */
  private tryLater(id: number, wait = 0): boolean {
    const call = this.calls.get(id)
    if (!call?.seed || signsIn(call)) return false
    const { kept, refusals } = call
    if (kept && this.retried < id) {
      // An earlier call is being retried. This one is sent again once that has its answer.
      call.isOut = false
      return true
    }
    if (refusals >= mostRefusals[kindOf(call)] || wait > longestTrying[kindOf(call)]) {
      // The server must not keep later calls waiting for this one.
      this.socket?.send(textOf(['close', id]))
      if (!kept?.isLeft) return false
      if (id === this.retried) this.transmitWaiting()
    } else if (kept) this.retried = id
    call.isOut = false
    call.pause = setTimeout(() => this.transmit(id), Math.min(1000 * 2 ** call.refusals++, longestPause))
    return true
  }

  /** Ends a call without an answer. With `isPutBy` it stays on the device for the next sign-in. */
  private giveUp(id: number, isPutBy = false): void {
    // After a temporary refusal, the server would keep the calls of the next login waiting for this one.
    if (this.online) this.socket?.send(textOf(['close', id]))
    this.end(id, (call) => call.refuse(new CallError(outcomeUnknown, isPutBy, 'outcomeUnknown')))
  }

  private end(id: number, tell: (call: Call) => void): void {
    const call = this.calls.get(id)
    if (!call) return
    this.calls.delete(id)
    tell(call)
    // The page stores a new login shortly after the answer. Until then, waiting calls may belong to the account before.
    if (call.name === 'login') setTimeout(() => this.transmitWaiting())
    else if (id === this.retried || call.name === 'resume') this.transmitWaiting()
  }
}
