import { readFile } from 'node:fs/promises'
import type { Server } from 'node:net'
import { setImmediate as tick } from 'node:timers/promises'

/** All waits together take so many milliseconds of a minute at most: who knocks without end keeps nobody out. */
const patience = 2000
const minute = 60_000

/**
 * Node lets in one connection in each turn of its loop. Where a thundering herd comes back at once, those who are in
 * would fill the turns with work, and the last wait long before the door. So they begin when nobody is coming in any
 * more: the function that this gives waits for that.
 */
export function watchDoor(server: Server): () => Promise<void> {
  let entered = 0
  let waiting: Promise<void> | undefined
  server.on('connection', () => entered++)
  let left = patience
  let lastEnd = performance.now()

  async function untilQuiet(): Promise<void> {
    const begin = performance.now()
    left = Math.min(left + ((begin - lastEnd) * patience) / minute, patience)
    // From here on, a whole turn lies between two looks.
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

/** However many knock, the database and the files of those who are in can still be opened. Linux tells the limit. */
export async function keepRoomForFiles(server: Server): Promise<void> {
  const limits = await readFile('/proc/self/limits', 'utf8').catch(() => '')
  const [, openFiles] = /^Max open files +(\d+)/m.exec(limits) ?? []
  if (openFiles) server.maxConnections = Math.floor(Number(openFiles) * 0.8)
}
