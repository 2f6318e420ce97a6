import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'

/** Starts a proxy with a limited speed. Like a real connection, it accepts far more than it delivers. */
export async function slowLine(server: { address: string }, bytesPerSecond: number) {
  const sockets: Socket[] = []
  const tick = 20
  const share = (bytesPerSecond * tick) / 1000
  let isDead = false

  async function carry(from: Socket, to: Socket): Promise<void> {
    let waiting = Buffer.alloc(0)
    from.on('data', (data: Buffer) => (waiting = Buffer.concat([waiting, data]))).on('error', () => {})
    while (!from.destroyed) {
      if (waiting.length && !isDead) to.write(waiting.subarray(0, share))
      waiting = waiting.subarray(share)
      await pause(tick)
    }
    to.destroy()
  }

  const proxy = createServer((page) => {
    const behind = connect(Number(new URL(server.address).port), '127.0.0.1')
    sockets.push(page, behind)
    void carry(page, behind)
    void carry(behind, page)
  })
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve))
  return {
    address: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`,
    /** Delivers nothing from now on, and tells neither end. */
    die: () => void (isDead = true),
    close() {
      proxy.close()
      for (const socket of sockets) socket.destroy()
    },
  }
}
