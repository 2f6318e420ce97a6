import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'

/**
 * A connection that can be slow, cut, or dead without a word. It leads to a port, or to the socket of a path; where
 * there are several servers, `target` says for each line to whose port.
 */
export async function startLine(target: number | string | (() => number)) {
  const speed = { latency: 0, bytesPerSecond: Infinity }
  let isDead = false
  let isCut = false
  const sockets = new Set<Socket>()
  const forgotten = new WeakSet<Socket>()

  /** Passes on in order, each piece when a line of this speed would have brought it. */
  function pass(from: Socket, to: Socket): void {
    let freeAt = 0
    let last = Promise.resolve()
    from.on('data', (data) => {
      if (isDead || forgotten.has(from)) return
      const now = performance.now()
      freeAt = Math.max(freeAt, now) + (1000 * data.length) / speed.bytesPerSecond
      const wait = freeAt - now + speed.latency / 2
      // Of two timers that end in the same millisecond, the later one may be the first.
      const arrival = wait < 1 ? undefined : pause(wait)
      last = last.then(() => arrival).then(() => void (to.destroyed || to.write(data)))
    })
    from.on('error', () => to.destroy())
    from.on('close', () => {
      sockets.delete(from)
      if (!forgotten.has(from)) setTimeout(() => to.destroy(), speed.latency)
    })
  }

  const listener = createServer((near) => {
    if (isCut) return void near.resetAndDestroy()
    sockets.add(near)
    near.pause()
    if (isDead) return
    // Until both ends know of each other.
    setTimeout(() => {
      if (near.destroyed) return
      const far = typeof target === 'string'
        ? connect(target)
        : connect(typeof target === 'number' ? target : target(), '127.0.0.1')
      sockets.add(far)
      far.setNoDelay(true)
      near.setNoDelay(true)
      pass(near, far)
      pass(far, near)
      near.resume()
    }, speed.latency)
  })
  // It listens for as long as this process lives: while nobody did, another could take its port.
  await once(listener.listen().unref(), 'listening')

  return {
    port: (listener.address() as AddressInfo).port,
    slow: (latency: number, bytesPerSecond: number) => Object.assign(speed, { latency, bytesPerSecond }),
    fast: () => Object.assign(speed, { latency: 0, bytesPerSecond: Infinity }),
    /** Refuses from now on, and ends what there is. */
    cut() {
      isCut = true
      for (const socket of sockets) socket.destroy()
    },
    /** Takes everything and answers nothing, as a tunnel does. */
    swallow: () => void (isDead = true),
    /** New connections work, and those that there are never hear of their end, as when a router has begun anew. */
    forget: () => sockets.forEach((socket) => forgotten.add(socket.pause())),
    mend() {
      isDead = isCut = false
      for (const socket of sockets) socket.destroy()
    },
  }
}
