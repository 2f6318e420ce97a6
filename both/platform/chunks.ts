/**
 * A browser tells only of whole messages, so on a slow connection a large one looks like silence. It travels in chunks,
 * each but the last behind a "+", the last behind a "=". Whole messages are lists, and begin with neither.
 */

export const chunkLength = 32 * 1024

export function inChunks(message: string): string[] {
  if (message.length <= chunkLength) return [message]
  const chunks = []
  for (let start = 0, end = 0; start < message.length; start = end) {
    end = start + chunkLength
    // Half an emoji cannot be sent.
    if ((message.codePointAt(end - 1) ?? 0) > 0xffff) end--
    chunks.push((end < message.length ? '+' : '=') + message.slice(start, end))
  }
  return chunks
}

/** Takes what arrives on one connection, and gives each message once it is whole. */
export function chunkJoiner(): (chunk: string) => string | undefined {
  const chunks: string[] = []
  return (chunk) => {
    if (chunk[0] !== '+' && chunk[0] !== '=') return chunk
    chunks.push(chunk.slice(1))
    return chunk[0] === '=' ? chunks.splice(0).join('') : undefined
  }
}

/**
 * The WebSocket protocol of pages that decompress. Only the server compresses: a message that a page had compressed
 * could be a thousand times as long as what it has sent. The chunks are bytes, and the last is followed by a lone "=".
 */
export const compression = 'deflate'

export function inCompressedChunks(compressed: Uint8Array): (Uint8Array | string)[] {
  const length = chunkLength / 4
  const count = Math.ceil(compressed.length / length)
  const chunks = Array.from({ length: count }, (_, at) => compressed.subarray(at * length, (at + 1) * length))
  return [...chunks, '=']
}
