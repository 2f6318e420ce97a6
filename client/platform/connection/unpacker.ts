import { joiner } from '@/both/platform/pieces'

/** A `Blob` as the source would do too, but Safari ends its reading when somebody stops the page from loading. */
function unpacked(pieces: ArrayBuffer[]): Promise<string> {
  const { writable, readable } = new DecompressionStream('deflate-raw')
  const writer = writable.getWriter()
  // What fails here fails the reading too, which tells of it.
  for (const piece of pieces) writer.write(new Uint8Array(piece)).catch(() => {})
  writer.close().catch(() => {})
  return new Response(readable).text()
}

/**
 * Takes what arrives on one connection, and tells each message once it is whole, in the order sent. `failed` hears of
 * one that cannot be read: the connection is of no use any more.
 */
export function unpacker(
  tell: (message: string) => void, failed: () => void = () => {},
): (piece: string | ArrayBuffer) => void {
  const join = joiner()
  const packed: ArrayBuffer[] = []
  /** While a message is being unpacked, the later ones wait for it. */
  let unpacking: Promise<void> | undefined
  return (piece) => {
    if (typeof piece !== 'string') return void packed.push(piece)
    const message = packed.length ? unpacked(packed.splice(0)) : join(piece)
    if (message === undefined) return
    if (typeof message === 'string' && !unpacking) return tell(message)
    const told = Promise.all([message, unpacking]).then(([text]) => {
      if (unpacking === told) unpacking = undefined
      tell(text)
    }, failed)
    unpacking = told
  }
}
