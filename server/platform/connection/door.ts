import { readFile } from 'node:fs/promises'
import type { Server } from 'node:net'
import { setImmediate as tick } from 'node:timers/promises'

/** Milliseconds per minute that all waits may take, so that an endless stream of connections keeps nobody out. */
const patience = 2000
const minute = 60_000

/**
 * Returns a function that waits until no more connections arrive. Node.js accepts one connection in each turn of the
 * event loop. When thousands of pages reconnect at once (a thundering herd), the first ones would fill these turns with
 * work, and the last ones would wait long to be accepted.
 */
export function afterNewConnections(server: Server): () => Promise<void> {
  let entered = 0
  let waiting: Promise<void> | undefined
  server.on('connection', () => entered++)
  let left = patience
  let lastEnd = performance.now()

  async function untilQuiet(): Promise<void> {
    const begin = performance.now()
    left = Math.min(left + ((begin - lastEnd) * patience) / minute, patience)
    // The first `tick` may end the current turn. Each later one takes a whole turn.
    await tick()
    for (let before = -1; before !== entered && performance.now() < begin + left;) {
      before = entered
      await tick()
    }
    lastEnd = performance.now()
    left = Math.max(left - (lastEnd - begin), 0)
    waiting = undefined
  }

  return () => (waiting ??= untilQuiet())
}

/**
 * Limits the connections to 80 % of the open files that the system allows, so that the database and stored files can
 * still be opened. Only Linux tells that limit.
 */
export async function limitConnections(server: Server): Promise<void> {
  const limits = await readFile('/proc/self/limits', 'utf8').catch(() => '')
  const [, openFiles] = /^Max open files +(\d+)/m.exec(limits) ?? []
  if (openFiles) server.maxConnections = Math.floor(Number(openFiles) * 0.8)
}
