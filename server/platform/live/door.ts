import type { Server } from 'node:http'
import { setImmediate as tick } from 'node:timers/promises'

/** Whoever has come waits for those behind him for so many milliseconds at most. */
const patience = 2000

/**
 * Node lets in one connection in each turn of its loop. Where thousands come back at once, those who are in would fill
 * the turns with work, and the last wait long before the door. So they begin when nobody is coming in any more: the
 * function that this gives waits for that.
 */
export function watchDoor(server: Server): () => Promise<void> {
  let entered = 0
  let waiting: Promise<void> | undefined
  server.on('connection', () => entered++)

  async function untilQuiet(): Promise<void> {
    const end = performance.now() + patience
    // From here on, a whole turn lies between two looks.
    await tick()
    for (let before = -1; before !== entered && performance.now() < end;) {
      before = entered
      await tick()
    }
    waiting = undefined
  }

  return () => (waiting ??= untilQuiet())
}
