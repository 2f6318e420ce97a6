import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'

/**
 * Starts a connection that can be slow, cut or silently dead. It leads to a port or to the socket of a path. As a
 * function, `target` chooses the port for each connection, if there are several servers.
 */
export async function startLine(target: number | string | (() => number)) {
  const speed = { latency: 0, bytesPerSecond: Infinity }
  let isDead = false
  let isCut = false
  const sockets = new Set<Socket>()
  const forgotten = new WeakSet<Socket>()

  /** Passes data on in order, and delays each piece as a line of this speed would. */
  function pass(from: Socket, to: Socket): void {
    let freeAt = 0
    let last = Promise.resolve()
    from.on('data', (data) => {
      if (isDead || forgotten.has(from)) return
      const now = performance.now()
      freeAt = Math.max(freeAt, now) + (1000 * data.length) / speed.bytesPerSecond
      const wait = freeAt - now + speed.latency / 2
      // Two timers for the same millisecond may fire in the wrong order, so each piece also waits for the one before.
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
    // The time that it takes to set up a connection.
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
  // Listens for as long as this process lives. Otherwise another program could take the port while the line is cut.
  await once(listener.listen().unref(), 'listening')

  return {
    port: (listener.address() as AddressInfo).port,
    slow: (latency: number, bytesPerSecond: number) => Object.assign(speed, { latency, bytesPerSecond }),
    fast: () => Object.assign(speed, { latency: 0, bytesPerSecond: Infinity }),
    /** Closes all connections, and refuses new ones. */
    cut() {
      isCut = true
      for (const socket of sockets) socket.destroy()
    },
    /** Accepts everything and answers nothing, as for a phone in a tunnel. */
    blackhole: () => void (isDead = true),
    /** Makes the present connections silently dead, while new ones work, as after the restart of a router. */
    dropSilently: () => sockets.forEach((socket) => forgotten.add(socket.pause())),
    mend() {
      isDead = isCut = false
      for (const socket of sockets) socket.destroy()
    },
  }
}
