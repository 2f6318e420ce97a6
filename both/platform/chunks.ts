/**
 * Splits long messages into chunks. Browsers report only whole messages, so on a slow connection a long one would look
 * like silence. The last chunk begins with "=", others with "+". Unsplit messages are lists, and begin with neither.
 */

export const chunkLength = 32 * 1024

export function inChunks(message: string): string[] {
  if (message.length <= chunkLength) return [message]
  const chunks = []
  for (let start = 0, end = 0; start < message.length; start = end) {
    end = start + chunkLength
    // Does not split an emoji, since half of one cannot be sent.
    if ((message.codePointAt(end - 1) ?? 0) > 0xffff) end--
    chunks.push((end < message.length ? '+' : '=') + message.slice(start, end))
  }
  return chunks
}

/** Returns a function that takes the chunks of one connection, and returns each message once it is complete. */
export function chunkJoiner(): (chunk: string) => string | undefined {
  const chunks: string[] = []
  return (chunk) => {
    if (chunk[0] !== '+' && chunk[0] !== '=') return chunk
    chunks.push(chunk.slice(1))
    return chunk[0] === '=' ? chunks.splice(0).join('') : undefined
  }
}

/**
 * The WebSocket subprotocol of pages that can decompress. Only the server compresses: a compressed message of a page
 * could become a thousand times as long as what was sent. The chunks are bytes, and a "=" of its own follows the last.
 */
export const compression = 'deflate'

export function inCompressedChunks(compressed: Uint8Array): (Uint8Array | string)[] {
  const length = chunkLength / 4
  const count = Math.ceil(compressed.length / length)
  const chunks = Array.from({ length: count }, (_, at) => compressed.subarray(at * length, (at + 1) * length))
  return [...chunks, '=']
}
