import type { Socket } from 'node:net'
import { promisify } from 'node:util'
import { deflateRaw } from 'node:zlib'
import type { WebSocket } from 'ws'
import { chunkLength, compression, inChunks, inCompressedChunks } from '@/both/platform/chunks'
import { longestOfVisitor } from '@/both/platform/protocol'
import { KeyedLock } from '../keyedLock'
import { ofAll } from '../limits/concurrency'
import { FairSemaphore, queueKeyOf, Turns } from '../limits/turns'
import type { Requester } from '../limits/work'

/**
 * Sends and reads on a page's WebSocket, with compression, a heartbeat and back pressure. A slow connection is told
 * from a dead one by any bytes that still arrive.
 */

/** Characters. Shorter messages hardly become smaller. */
const worthCompressing = 4096
const compressors = new FairSemaphore(ofAll.compressedMessages)
/** All messages for one person are compressed one after the other, on however many pages. */
const turns = new KeyedLock()
const deflate = promisify(deflateRaw)

/**
 * Sends messages in chunks, with pings between them. The page answers these as the chunks arrive. The ping of
 * `startHeartbeat` may wait for minutes behind everything that was sent before it.
 */
export class Sender {
  private sincePing = 0
  /** The last message that is being compressed. Later messages wait for it. */
  private compressing?: Promise<void>

  constructor(private readonly socket: WebSocket, private readonly requester: Requester) {}

  /** Calls `sent` when nothing of the message is in memory any more. */
  send(message: string, sent: () => void): void {
    const isCompressed = this.socket.protocol === compression && message.length >= worthCompressing
    if (!isCompressed && !this.compressing) return this.transmit(inChunks(message), sent)
    const chunks = isCompressed
      ? turns.run([queueKeyOf(this.requester)], () => this.compress(message))
      : inChunks(message)
    const compressed = Promise.all([chunks, this.compressing]).then(([ready]) => {
      this.transmit(ready, sent)
      if (this.compressing === compressed) this.compressing = undefined
    })
    this.compressing = compressed
  }

  /** Resolves when all messages have been passed to the socket. */
  async finish(): Promise<void> {
    await this.compressing
  }

  private get isThere(): boolean {
    return this.socket.readyState === this.socket.OPEN
  }

  private async compress(message: string): Promise<(Uint8Array | string)[]> {
    return compressors.run(this.requester, async () => {
      if (!this.isThere) return []
      return inCompressedChunks(await deflate(message))
    })
  }

  private transmit(chunks: (Uint8Array | string)[], sent: () => void): void {
    if (!this.isThere) return sent()
    for (const [place, chunk] of chunks.entries()) {
      this.socket.send(chunk, place === chunks.length - 1 ? sent : undefined)
      this.sincePing += chunk.length
      if (this.sincePing < chunkLength) continue
      this.sincePing = 0
      this.socket.ping()
    }
  }
}

/** Closes a connection on which nothing has arrived for a whole `interval`: its page has vanished. */
export function startHeartbeat(socket: WebSocket, tcpSocket: Socket, interval: number): void {
  let isHeard = true
  let arrivingSince: number | undefined
  const beat = setInterval(() => {
    // While the socket is paused, nothing can arrive.
    if (!isHeard && !socket.isPaused) return socket.terminate()
    isHeard = false
    socket.ping()
  }, interval)
  const arrived = () => (arrivingSince = undefined)
  socket.on('message', arrived).on('pong', arrived).on('close', () => clearInterval(beat))

  tcpSocket.prependListener('data', () => {
    isHeard = true
    arrivingSince ??= performance.now()
    if (performance.now() - arrivingSince < interval / 10) return
    // A large call is arriving, and the page's own ping waits behind it. An empty message tells it that we are here.
    arrivingSince = performance.now()
    socket.send('[]')
  })
}

/** Connections, or messages of `longestOfVisitor` bytes, that one turn of the event loop reads: all others wait. */
const mostReadAtOnce = 10
const readers = new Turns()
let left = mostReadAtOnce
let isReading = false

function readOn(): void {
  for (left = mostReadAtOnce; left > 0; left--) {
    const resume = readers.next()
    if (!resume) return void (isReading = false)
    resume()
  }
  setImmediate(readOn)
}

/** Back pressure: beyond `mostReadAtOnce`, pauses connections until it is their requester's turn. */
export function readInTurn(socket: WebSocket, requester: Requester): void {
  const read = ({ length }: Buffer) => {
    if (left > 0) left -= (1000 + length) / longestOfVisitor
    else if (!socket.isPaused) {
      socket.pause()
      readers.join(requester, () => socket.resume())
    }
    if (left > 0 || isReading) return
    isReading = true
    setImmediate(readOn)
  }
  socket.on('message', read).on('ping', read).on('pong', read)
}
