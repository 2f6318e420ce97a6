import type { Socket } from 'node:net'
import { promisify } from 'node:util'
import { deflateRaw } from 'node:zlib'
import type { WebSocket } from 'ws'
import { chunkLength, compression, inChunks, inCompressedChunks } from '@/both/platform/chunks'
import { longestOfVisitor } from '@/both/platform/protocol'
import { KeyedLock } from '../keyedLock'
import { ofAll } from '../limits/concurrency'
import { FairSemaphore, standOf, Turns } from '../limits/turns'
import type { Requester } from '../limits/work'

/** Compression, and a heartbeat. A slow connection is told from a dead one by what still flows on it. */

/** A shorter message hardly gains by it. */
const worthCompressing = 4096
const compressors = new FairSemaphore(ofAll.compressedMessages)
/** However much goes to all pages of one person, it is compressed one message after the other. */
const turns = new KeyedLock()
const deflate = promisify(deflateRaw)

/**
 * Sends messages in chunks, with pings between them. A ping waits behind all that was sent before it, so the one of
 * `startHeartbeat` may be minutes away; these are answered as the chunks arrive.
 */
export class Sender {
  private sincePing = 0
  /** While a message is being compressed, the later ones wait for it. */
  private compressing?: Promise<void>

  constructor(private readonly socket: WebSocket, private readonly requester: Requester) {}

  /** `sent` hears when nothing of it is in memory any more. */
  send(message: string, sent: () => void): void {
    const isCompressed = this.socket.protocol === compression && message.length >= worthCompressing
    if (!isCompressed && !this.compressing) return this.transmit(inChunks(message), sent)
    const chunks = isCompressed ? turns.run([standOf(this.requester)], () => this.compress(message)) : inChunks(message)
    const compressed = Promise.all([chunks, this.compressing]).then(([ready]) => {
      this.transmit(ready, sent)
      if (this.compressing === compressed) this.compressing = undefined
    })
    this.compressing = compressed
  }

  /** Settles when everything is on its way. */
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

/** Ends a connection on which nothing has come for a whole `interval`: a page that has vanished does not answer. */
export function startHeartbeat(socket: WebSocket, tcpSocket: Socket, interval: number): void {
  let isHeard = true
  let arrivingSince: number | undefined
  const beat = setInterval(() => {
    // On one that is not read, nothing can be heard.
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
    // A large call is on its way, and the page's own ping waits behind it: an empty message is its sign of life.
    arrivingSince = performance.now()
    socket.send('[]')
  })
}

/** So many connections, or a visitor's longest messages, are read in one turn of the event loop, for which all wait. */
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

/** Back pressure: where many connections bring something at once, each message is read in its sender's turn. */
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
