import { chunkJoiner } from '@/both/platform/chunks'

/**
 * Writes the chunks into the stream itself. A `Blob` could be the source, but Safari stops reading it when the person
 * stops the page from loading.
 */
function decompressed(chunks: ArrayBuffer[]): Promise<string> {
  const { writable, readable } = new DecompressionStream('deflate-raw')
  const writer = writable.getWriter()
  // An error here also fails the reading below, which reports it.
  for (const chunk of chunks) writer.write(new Uint8Array(chunk)).catch(() => {})
  writer.close().catch(() => {})
  return new Response(readable).text()
}

/**
 * Joins and decompresses the chunks of one connection, and calls `tell` with each complete message, in order. `failed`
 * is called if one cannot be read: the connection is useless then.
 */
export function decompressor(
  tell: (message: string) => void, failed: () => void = () => {},
): (chunk: string | ArrayBuffer) => void {
  const join = chunkJoiner()
  const compressed: ArrayBuffer[] = []
  /** Set while a message is being decompressed. Later ones wait for it. */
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
