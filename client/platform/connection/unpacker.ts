import { joiner } from '@/both/platform/pieces'

const unpacked = (pieces: ArrayBuffer[]): Promise<string> =>
  new Response(new Blob(pieces).stream().pipeThrough(new DecompressionStream('deflate-raw'))).text()

/** Takes what arrives on one connection, and tells each message once it is whole, in the order sent. */
export function unpacker(tell: (message: string) => void): (piece: string | ArrayBuffer) => void {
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
    })
    unpacking = told
  }
}
