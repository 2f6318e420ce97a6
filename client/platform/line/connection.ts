import type { Document } from '@/collections/types'
import type { Cache } from './cache'

/** A call that failed. People read the reason. */
export class CallError extends Error {
  constructor(readonly reason: string) {
    super(reason)
  }
}

/** The part of a browser's WebSocket that is used here. */
interface Socket {
  send(text: string): void
  close(): void
  addEventListener(type: 'open' | 'close', heard: () => void): void
  addEventListener(type: 'message', heard: (event: { data: unknown }) => void): void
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

interface Call {
  message: string
  sent: boolean
  answer(value: unknown): void
  refuse(error: CallError): void
}

interface Opened {
  name: string
  args: readonly unknown[]
  ready(): void
}

type Message =
  | ['answer', number, unknown?]
  | ['refused', number, string]
  | ['ready', number, Parameters<Cache['replace']>[1]]
  | ['set', number, number, Document]
  | ['gone', number, number, string]
  | ['pong']

const longestWait = 10_000
const quiet = 20_000
const patience = 8_000

/** The line to the server. It comes back by itself, signed in and with every subscription renewed. */
export class Connection {
  private socket?: Socket
  private online = false
  private failures = 0
  private retry?: ReturnType<typeof setTimeout>
  private pulse?: ReturnType<typeof setTimeout>
  private stopped = false
  private count = 0
  private readonly calls = new Map<number, Call>()
  private readonly opened = new Map<number, Opened>()

  constructor(private readonly options: Options) {
    this.connect()
  }

  /** `seed` gives the ids of new documents, so that provisional ones and the server's are the same. */
  call(name: string, args: readonly unknown[], seed?: string): Promise<unknown> {
    return new Promise((answer, refuse) => {
      const id = ++this.count
      const message = JSON.stringify(seed ? ['call', id, name, args, seed] : ['call', id, name, args])
      const call: Call = { message, sent: false, answer, refuse }
      this.calls.set(id, call)
      if (this.online) this.transmit(call)
    })
  }

  open(name: string, args: readonly unknown[], ready: () => void): () => void {
    const id = ++this.count
    this.opened.set(id, { name, args, ready })
    if (this.online) this.socket?.send(JSON.stringify(['open', id, name, args]))
    return () => {
      if (!this.opened.delete(id)) return
      if (this.online) this.socket?.send(JSON.stringify(['close', id]))
      this.options.cache.replace(id, [])
    }
  }

  /** Tries again now, for instance because the phone has woken up. */
  reconnect(): void {
    this.failures = 0
    if (this.online) this.check()
    else this.connect()
  }

  /** The device says that it has no network: unless the server answers at once, the line is lost. */
  doubt(): void {
    if (this.online) this.check(1000)
  }

  stop(): void {
    this.stopped = true
    clearTimeout(this.retry)
    clearTimeout(this.pulse)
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
    socket.addEventListener('message', ({ data }) => {
      if (this.socket === socket) this.receive(JSON.parse(String(data)) as Message[])
    })
    this.expectSign()
  }

  private begin(): void {
    this.online = true
    this.options.statusChanged?.(true)
    const login = this.options.login()
    if (login) this.resume(login)
    for (const [id, { name, args }] of this.opened) this.socket?.send(JSON.stringify(['open', id, name, args]))
    for (const call of this.calls.values()) if (!call.sent) this.transmit(call)
    this.listen()
  }

  private resume({ accountId, token }: Login): void {
    const id = ++this.count
    const message = JSON.stringify(['call', id, 'resume', [accountId, token]])
    const answer = (holds: unknown) => void (holds || this.options.loginEnded())
    const call: Call = { message, sent: false, answer, refuse: () => {} }
    this.calls.set(id, call)
    this.transmit(call)
  }

  private lost(): void {
    this.socket = undefined
    clearTimeout(this.pulse)
    if (this.online) this.options.statusChanged?.(false)
    this.online = false
    for (const [id, call] of this.calls) {
      if (!call.sent) continue
      this.calls.delete(id)
      call.refuse(new CallError(
        'Se ha perdido la conexión y no sabemos si la operación se completó. Compruébalo antes de repetirla.',
      ))
    }
    if (this.stopped) return
    const wait = Math.min(250 * 2 ** this.failures++, longestWait)
    this.retry = setTimeout(() => this.connect(), wait * (0.75 + Math.random() / 2))
  }

  private transmit(call: Call): void {
    call.sent = true
    this.socket?.send(call.message)
  }

  /** After a silence the server is asked whether it is still there. */
  private listen(): void {
    clearTimeout(this.pulse)
    this.pulse = setTimeout(() => this.check(), quiet)
  }

  private check(within = patience): void {
    this.socket?.send('["ping"]')
    this.expectSign(within)
  }

  /** A line without a sign of life is given up and made anew: browsers would wait for minutes. */
  private expectSign(within = patience): void {
    clearTimeout(this.pulse)
    this.pulse = setTimeout(() => {
      const { socket } = this
      this.lost()
      socket?.close()
    }, within)
  }

  private receive(messages: Message[]): void {
    this.listen()
    this.failures = 0
    const { cache } = this.options
    for (const message of messages) {
      switch (message[0]) {
        case 'set':
          cache.set(message[1], message[2], message[3])
          break
        case 'gone':
          cache.drop(message[1], message[2], message[3])
          break
        case 'ready': {
          const opened = this.opened.get(message[1])
          if (!opened) break
          cache.replace(message[1], message[2])
          opened.ready()
          break
        }
        case 'answer':
          this.ended(message[1])?.answer(message[2])
          break
        case 'refused':
          this.ended(message[1])?.refuse(new CallError(message[2]))
      }
    }
  }

  private ended(id: number): Call | undefined {
    const call = this.calls.get(id)
    this.calls.delete(id)
    return call
  }
}
