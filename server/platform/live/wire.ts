import type { Socket } from 'node:net'
import type { WebSocket } from 'ws'
import { inPieces, pieceLength } from '@/both/pieces'

/** A slow line is told from a dead one by what still flows on it. */

/**
 * Sends messages in pieces, with pings between them. A ping waits behind all that was sent before it, so the one of
 * `watchLine` may be minutes away; these are answered as the pieces arrive.
 */
export function sender(socket: WebSocket): (message: string) => void {
  let sincePing = 0
  return (message) => {
    for (const piece of inPieces(message)) {
      socket.send(piece)
      sincePing += piece.length
      if (sincePing < pieceLength) continue
      sincePing = 0
      socket.ping()
    }
  }
}

/** Ends a line on which nothing has come for a whole `pulse`: a page that has vanished does not answer. */
export function watchLine(socket: WebSocket, line: Socket, pulse: number): void {
  let isHeard = true
  let arrivingSince: number | undefined
  const beat = setInterval(() => {
    if (!isHeard) return socket.terminate()
    isHeard = false
    socket.ping()
  }, pulse)
  const arrived = () => (arrivingSince = undefined)
  socket.on('message', arrived).on('pong', arrived).on('close', () => clearInterval(beat))

  line.prependListener('data', () => {
    isHeard = true
    arrivingSince ??= Date.now()
    if (Date.now() - arrivingSince < pulse / 10) return
    // A large call is on its way, and the page's own ping waits behind it: an empty message is its sign of life.
    arrivingSince = Date.now()
    socket.send('[]')
  })
}
