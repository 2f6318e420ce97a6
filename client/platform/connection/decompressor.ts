import { chunkJoiner } from '@/both/platform/chunks'

/** A `Blob` as the source would do too, but Safari ends its reading when somebody stops the page from loading. */
function decompressed(chunks: ArrayBuffer[]): Promise<string> {
  const { writable, readable } = new DecompressionStream('deflate-raw')
  const writer = writable.getWriter()
  // What fails here fails the reading too, which tells of it.
  for (const chunk of chunks) writer.write(new Uint8Array(chunk)).catch(() => {})
  writer.close().catch(() => {})
  return new Response(readable).text()
}

/**
 * Takes what arrives on one connection, and tells each message once it is whole, in the order sent. `failed` hears of
 * one that cannot be read: the connection is of no use any more.
 */
export function decompressor(
  tell: (message: string) => void, failed: () => void = () => {},
): (chunk: string | ArrayBuffer) => void {
  const join = chunkJoiner()
  const compressed: ArrayBuffer[] = []
  /** While a message is being decompressed, the later ones wait for it. */
  let decompressing: Promise<void> | undefined
  return (chunk) => {
    if (typeof chunk !== 'string') return void compressed.push(chunk)
    const message = compressed.length ? decompressed(compressed.splice(0)) : join(chunk)
    if (message === undefined) return
    if (typeof message === 'string' && !decompressing) return tell(message)
    const told = Promise.all([message, decompressing]).then(([text]) => {
      if (decompressing === told) decompressing = undefined
      tell(text)
    }, failed)
    decompressing = told
  }
}
