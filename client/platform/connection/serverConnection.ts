import type { RefusalKind } from '@/both/platform/caller'
import {
  type FromPage, type FromServer, keptDays, longestHold, longestMessage, outcomeUnknown, type Sets, tooLong,
} from '@/both/platform/protocol'
import type { Cache } from './cache'
import { decompressor } from './decompressor'

/** A call that failed. People read the reason. */
export class CallError extends Error {
  constructor(
    readonly reason: string,
    /** It has not failed, but waits on the device until whoever made it has signed in again. */
    readonly isPutBy = false,
    readonly kind?: RefusalKind,
  ) {
    super(reason)
  }
}

/** The part of a browser's WebSocket that is used here. */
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
  /** The login to resume whenever a connection is made. */
  login(): Login | undefined
  /** The login has ended elsewhere. */
  loginEnded(): void
  statusChanged?(online: boolean): void
}

/** It waits until `transmit` lets it out, and again where that was in vain: `lost`, `tryLater`. Then it ends. */
interface Call {
  name: string
  /** As it goes out first. */
  message: string
  /** By it the server knows the call again. Without one it goes out only once. */
  seed?: string
  kept?: Kept
  answer(value: unknown): void
  refuse(error: CallError): void
  /** The server has yet to answer it. */
  isOut?: boolean
  /** When it first went out, from this page or an earlier one. */
  sentAt?: number
  /** Who was signed in when it went out last: the server knows it again only as theirs. */
  accountId?: string
  /** How often the connection was lost before the answer, and how often it was refused in passing. */
  losses: number
  refusals: number
  /** Before it goes out again. */
  pause?: ReturnType<typeof setTimeout>
}

/** What is known of a call that stays on the device until it is answered. */
interface Kept {
  accountId: string
  /** When an earlier page first sent it. */
  sentAt?: number
  /** An earlier page has left it behind: nobody sits before this one to be told. */
  isLeft: boolean
  /** Told before each sending, with the moment of the first. */
  sent(at: number): void
}

/** For a subscription whose content stays on the device. */
interface OnDevice {
  earlier: Promise<Sets | undefined>
  /** Told when that stands in the cache, for want of the server's answer. */
  shown(): void
  begin(subscription: number): void
  /** The page may end at any moment: what the server has just given is kept at once, its changes a little later. */
  keep(): void
  /** Told before its documents go. */
  end(): void
}

interface Opened {
  name: string
  args: readonly unknown[]
  isAnswered?: boolean
  device?: OnDevice
  ready(): void
  refused?(reason: string): void
  /** What it gave is going, until the server answers anew. */
  emptied?(): void
}

const textOf = (message: FromPage) => JSON.stringify(message)
const signsIn = ({ name }: Call) => name === 'resume' || name === 'login'
const kindOf = ({ kept }: Call) => (kept ? 'kept' : 'fleeting')

/** A little less than the server remembers a call. Nobody expects a payment, or another fleeting one, days later. */
const remembered = { kept: (keptDays * 24 - 1) * 3_600_000, fleeting: 23 * 3_600_000 }
/** A call may be the very reason why the connection breaks. */
const mostLosses = 8
/** While the server is in trouble: some two minutes, and some seconds for what somebody sits before. */
const mostRefusals = { kept: 8, fleeting: 3 }
/** In so many milliseconds they are over. Who would have to wait for longer is told at once. */
const longestTrying = { kept: longestHold, fleeting: 7000 }
const longestWait = 10_000
const longestPause = 30_000
const quiet = 20_000
const answerTimeout = 8_000
/** With a connection that has probably died, and before a silent one is asked while a call waits for its answer. */
const shortTimeout = 2_000
/** Bytes a ms on a bad connection: what has just been sent holds up the question whether the server is there. */
const slowest = 10

/** A character takes three bytes at most. */
const isTooLong = (message: string) => 3 * message.length > longestMessage && new Blob([message]).size > longestMessage

/**
 * The page's connection to the server, with a heartbeat. It comes back by itself, with exponential backoff, signed in
 * and with every subscription renewed.
 */
export class ServerConnection {
  private socket?: Socket
  private online = false
  /** A connection was lost, and the server has said nothing since. */
  private isSilent = false
  private failures = 0
  private retry?: ReturnType<typeof setTimeout>
  private heartbeat?: ReturnType<typeof setTimeout>
  private stopped = false
  private lastSign = 0
  /** Sent since then. */
  private unheard = 0
  private isAsked = false
  /** The change that was refused in passing, and is tried again. Those that the server will not take before it wait. */
  private retried = Infinity
  /** The last one that went out. */
  private signIn = 0
  private count = 0
  private readonly calls = new Map<number, Call>()
  private readonly opened = new Map<number, Opened>()
  private readonly signWaiters: (() => void)[] = []

  constructor(private readonly options: Options) {
    this.connect()
  }

  /**
   * `seed` gives the ids of new documents, so that optimistic ones and the server's are the same. By it the server
   * also knows a call that is sent again because its answer was lost, and lets it take effect once.
   */
  call(name: string, args: readonly unknown[], seed?: string, kept?: Kept): Promise<unknown> {
    return new Promise((answer, refuse) => this.place({ name, seed, kept, answer, refuse }, args))
  }

  /** What an earlier page was given stands until the server answers. What is refused may be given after all. */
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

  /** Tries again now, for instance because the phone has woken up. */
  reconnect(): void {
    this.failures = 0
    // No connection is silent for so long unless the timers stood still, as they do on a phone in a pocket.
    const hasSlept = Date.now() - this.lastSign > quiet + answerTimeout
    if (this.online) this.check(hasSlept ? shortTimeout : answerTimeout)
    else this.connect()
  }

  /** The device says that it has no network: unless the server answers at once, the connection is lost. */
  doubt(): void {
    if (this.online) this.check(1000)
  }

  /**
   * Whoever was signed in has gone: what they have not sent is no longer this page's, and what they were given is not
   * for the next one. The server takes them for signed in on this connection, so a new one is made.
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

  /** Settles with the next sign of life: a connection may have been dead for a while before anybody notices. */
  sign(): Promise<void> {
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
    // A closed socket still tells of its end, when another one may be in its place.
    const current = (act: () => void) => () => void (this.socket === socket && act())
    socket.addEventListener('open', current(() => this.begin()))
    socket.addEventListener('close', current(() => this.lost()))
    socket.binaryType = 'arraybuffer'
    const take = decompressor((message) => {
      if (this.socket === socket) this.receive(JSON.parse(message) as FromServer[])
    }, current(() => this.drop()))
    socket.addEventListener('message', ({ data }) => {
      // A chunk brings no messages yet, but is a sign of life.
      if (this.socket === socket) this.receive([])
      take(data)
    })
    this.expectSign()
  }

  private begin(): void {
    this.online = true
    this.lastSign = Date.now()
    this.unheard = 0
    // Some networks let it open and carry nothing: what counts is an answer.
    this.check(answerTimeout)
    const login = this.options.login()
    if (login) this.resume(login)
    for (const [id, { name, args }] of this.opened) this.socket?.send(textOf(['open', id, name, args]))
    this.transmitWaiting()
  }

  private resume({ accountId, token }: Login): void {
    const answer = (holds: unknown) => void (holds || this.options.loginEnded())
    // A server in trouble has not said that the login is over: what waits must not go out as a visitor's.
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

  private listen(): void {
    this.options.statusChanged?.(true)
    this.lastSign = Date.now()
    for (const tell of this.signWaiters.splice(0)) tell()
    this.unheard = 0
    this.isAsked = false
    this.rest()
    if (!this.isSilent) return
    this.isSilent = false
    this.transmitWaiting()
  }

  /** After a silence the server is asked whether it is still there: soon, while a call waits for its answer. */
  private rest(): void {
    clearTimeout(this.heartbeat)
    const isAwaited = [...this.calls.values()].some(({ isOut }) => isOut)
    const within = isAwaited ? 2 * shortTimeout : answerTimeout
    this.heartbeat = setTimeout(() => this.check(within), isAwaited ? shortTimeout : quiet)
  }

  private check(within: number): void {
    this.isAsked = true
    this.socket?.send(textOf(['ping']))
    this.expectSign(within + this.unheard / slowest)
  }

  /** A connection without a sign of life is given up and made anew: browsers would wait for minutes. */
  private expectSign(within = answerTimeout): void {
    clearTimeout(this.heartbeat)
    this.heartbeat = setTimeout(() => this.drop(), within)
  }

  /** A sign-in that ends with its connection comes by here too: there is nothing more to lose then. */
  private drop(): void {
    const { socket } = this
    if (!socket) return
    this.lost()
    socket.close()
  }

  private receive(messages: FromServer[]): void {
    this.listen()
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

  /** Here a call's life begins. It is told in its order from here on. */
  private place(given: Pick<Call, 'name' | 'seed' | 'kept' | 'answer' | 'refuse'>, args: readonly unknown[]): void {
    const { name, seed, kept, refuse } = given
    const id = ++this.count
    const message = textOf(seed ? ['call', id, name, args, seed] : ['call', id, name, args])
    // The server would drop the connection over it.
    if (isTooLong(message)) return refuse(new CallError(tooLong))
    this.calls.set(id, { ...given, message, sentAt: kept?.sentAt, losses: 0, refusals: 0 })
    this.transmit(id)
  }

  private transmitWaiting(): void {
    this.retried = Infinity
    for (const id of this.calls.keys()) this.transmit(id)
  }

  /** The only way out, for the first time as for any other. */
  private transmit(id: number): void {
    const call = this.calls.get(id)
    if (!this.online || !call || call.isOut) return
    // All wait for the answer to a sign-in: of a visitor the server takes only short ones.
    if (this.calls.get(this.signIn)?.isOut) return
    const { name, kept, message, sentAt = Date.now() } = call
    const accountId = this.options.login()?.accountId
    // Its caller's login has ended since: the server would refuse for good what only has to wait for them.
    if (kept && kept.accountId !== accountId) return this.giveUp(id, true)
    // The server may have carried it out, and would take it for a new one.
    const isForgotten = sentAt + remembered[kindOf(call)] < Date.now()
    if (isForgotten || (call.losses && call.accountId !== accountId)) return this.giveUp(id)
    // A network that carries nothing uses up none of its tries, but each time that it ends the server counts.
    if (this.isSilent && name !== 'resume') return
    clearTimeout(call.pause)
    kept?.sent(sentAt)
    // The server looks first whether it has this one already.
    this.socket?.send(call.sentAt ? `${message.slice(0, -1)},true]` : message)
    Object.assign(call, { isOut: true, sentAt, accountId })
    if (signsIn(call)) this.signIn = id
    this.unheard += message.length
    if (!this.isAsked) this.rest()
  }

  /** Too much at once, or a server in trouble, says nothing about the call itself. */
  private tryLater(id: number, wait = 0): boolean {
    const call = this.calls.get(id)
    if (!call?.seed || signsIn(call)) return false
    const { kept, refusals } = call
    if (kept && this.retried < id) {
      // It goes again once the one before it has been answered.
      call.isOut = false
      return true
    }
    if (refusals >= mostRefusals[kindOf(call)] || wait > longestTrying[kindOf(call)]) {
      // It loses its place: nothing waits for it any more.
      this.socket?.send(textOf(['close', id]))
      if (!kept?.isLeft) return false
      if (id === this.retried) this.transmitWaiting()
    } else if (kept) this.retried = id
    call.isOut = false
    call.pause = setTimeout(() => this.transmit(id), Math.min(1000 * 2 ** call.refusals++, longestPause))
    return true
  }

  /** What is put by stays on the device. */
  private giveUp(id: number, isPutBy = false): void {
    // Refused in passing before, it would hold up whoever has signed in since.
    if (this.online) this.socket?.send(textOf(['close', id]))
    this.end(id, (call) => call.refuse(new CallError(outcomeUnknown, isPutBy, 'outcomeUnknown')))
  }

  private end(id: number, tell: (call: Call) => void): void {
    const call = this.calls.get(id)
    if (!call) return
    this.calls.delete(id)
    tell(call)
    // The page takes up a new login a moment after its answer. What waits may be of the account before.
    if (call.name === 'login') setTimeout(() => this.transmitWaiting())
    else if (id === this.retried || call.name === 'resume') this.transmitWaiting()
  }
}
