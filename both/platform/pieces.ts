/**
 * A browser tells only of whole messages, so on a slow connection a large one looks like silence. It travels in pieces,
 * each but the last behind a "+", the last behind a "=". Whole messages are lists, and begin with neither.
 */

export const pieceLength = 32 * 1024

export function inPieces(message: string): string[] {
  if (message.length <= pieceLength) return [message]
  const pieces = []
  for (let start = 0, end = 0; start < message.length; start = end) {
    end = start + pieceLength
    // Half an emoji cannot be sent.
    if ((message.codePointAt(end - 1) ?? 0) > 0xffff) end--
    pieces.push((end < message.length ? '+' : '=') + message.slice(start, end))
  }
  return pieces
}

/** Takes what arrives on one connection, and gives each message once it is whole. */
export function joiner(): (piece: string) => string | undefined {
  const pieces: string[] = []
  return (piece) => {
    if (piece[0] !== '+' && piece[0] !== '=') return piece
    pieces.push(piece.slice(1))
    return piece[0] === '=' ? pieces.splice(0).join('') : undefined
  }
}

/**
 * The WebSocket protocol of pages that unpack. Only the server packs: a message that a page had packed could be a
 * thousand times as long as what it has sent. The pieces are bytes, and the last is followed by a lone "=".
 */
export const packing = 'deflate'

export function inPackedPieces(packed: Uint8Array): (Uint8Array | string)[] {
  const length = pieceLength / 4
  const count = Math.ceil(packed.length / length)
  return [...Array.from({ length: count }, (_, place) => packed.subarray(place * length, (place + 1) * length)), '=']
}
