import type { Socket } from 'node:net'
import { promisify } from 'node:util'
import { deflateRaw } from 'node:zlib'
import type { WebSocket } from 'ws'
import { inPackedPieces, inPieces, packing, pieceLength } from '@/both/platform/pieces'
import { longestOfVisitor } from '@/both/platform/protocol'
import { KeyedLock } from '../keyedLock'
import { ofAll } from '../limits/atOnce'
import { FairSemaphore, standOf, Turns } from '../limits/turns'
import type { Payer } from '../limits/work'

/** A slow connection is told from a dead one by what still flows on it. */

/** A shorter message hardly gains by it. */
const worthPacking = 4096
const packers = new FairSemaphore(ofAll.packedMessages)
/** However much goes to all pages of one person, in the line of the packers stands one message of it. */
const turns = new KeyedLock()
const deflate = promisify(deflateRaw)

/**
 * Sends messages in pieces, with pings between them. A ping waits behind all that was sent before it, so the one of
 * `watchLine` may be minutes away; these are answered as the pieces arrive.
 */
export class Sender {
  private sincePing = 0
  /** While a message is being packed, the later ones wait for it. */
  private packing?: Promise<void>

  constructor(private readonly socket: WebSocket, private readonly payer: Payer) {}

  /** `sent` hears when nothing of it is in memory any more. */
  send(message: string, sent: () => void): void {
    const isPacked = this.socket.protocol === packing && message.length >= worthPacking
    if (!isPacked && !this.packing) return this.transmit(inPieces(message), sent)
    const pieces = isPacked ? turns.run([standOf(this.payer)], () => this.pack(message)) : inPieces(message)
    const packed = Promise.all([pieces, this.packing]).then(([ready]) => {
      this.transmit(ready, sent)
      if (this.packing === packed) this.packing = undefined
    })
    this.packing = packed
  }

  /** Settles when everything is on its way. */
  async finish(): Promise<void> {
    await this.packing
  }

  private get isThere(): boolean {
    return this.socket.readyState === this.socket.OPEN
  }

  private async pack(message: string): Promise<(Uint8Array | string)[]> {
    return packers.run(this.payer, async () => {
      if (!this.isThere) return []
      return inPackedPieces(await deflate(message))
    })
  }

  private transmit(pieces: (Uint8Array | string)[], sent: () => void): void {
    if (!this.isThere) return sent()
    for (const [place, piece] of pieces.entries()) {
      this.socket.send(piece, place === pieces.length - 1 ? sent : undefined)
      this.sincePing += piece.length
      if (this.sincePing < pieceLength) continue
      this.sincePing = 0
      this.socket.ping()
    }
  }
}

/** Ends a connection on which nothing has come for a whole `pulse`: a page that has vanished does not answer. */
export function watchLine(socket: WebSocket, line: Socket, pulse: number): void {
  let isHeard = true
  let arrivingSince: number | undefined
  const beat = setInterval(() => {
    // On one that is not read, nothing can be heard.
    if (!isHeard && !socket.isPaused) return socket.terminate()
    isHeard = false
    socket.ping()
  }, pulse)
  const arrived = () => (arrivingSince = undefined)
  socket.on('message', arrived).on('pong', arrived).on('close', () => clearInterval(beat))

  line.prependListener('data', () => {
    isHeard = true
    arrivingSince ??= performance.now()
    if (performance.now() - arrivingSince < pulse / 10) return
    // A large call is on its way, and the page's own ping waits behind it: an empty message is its sign of life.
    arrivingSince = performance.now()
    socket.send('[]')
  })
}

/** So many lines are read on, or a visitor's longest messages, in one turn of Node.js's loop, for which all wait. */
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

/**
 * Back pressure: where many lines bring something at once, the next message is read when whoever pays for the line has
 * his turn.
 */
export function readInTurn(socket: WebSocket, payer: Payer): void {
  const read = ({ length }: Buffer) => {
    if (left > 0) left -= (1000 + length) / longestOfVisitor
    else if (!socket.isPaused) {
      socket.pause()
      readers.join(payer, () => socket.resume())
    }
    if (left > 0 || isReading) return
    isReading = true
    setImmediate(readOn)
  }
  socket.on('message', read).on('ping', read).on('pong', read)
}
