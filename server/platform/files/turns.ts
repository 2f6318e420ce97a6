import { ERRORS, type Locker } from '@tus/server'
import { KeyedLock } from '../keyedLock'
import { ofAll } from '../limits/concurrency'
import { FairSemaphore } from '../limits/turns'
import { atWork, requesterOf, resume } from '../limits/work'

const looks = new FairSemaphore(ofAll.pictures)

/**
 * Processes one picture at a time, in fair turns, so that nobody waits for all pictures of somebody else. With an empty
 * `owner`, only the address counts.
 */
export function lookInTurn<R>(owner: string, look: () => Promise<R>): Promise<R> {
  const work = atWork()
  return looks.run({ name: owner, address: requesterOf(work).address }, async () => {
    await resume(work)
    return look()
  })
}

/**
 * Locks uploads, so that the requests for one take turns. After a lost connection, a page sends a new request while the
 * old one may still wait for bytes. So the holder of the lock is asked to end when another request waits. At the end
 * of each turn, before the answer, `finish` is called.
 */
export function uploadTurns(finish: (id: string) => Promise<void>): Locker {
  const turns = new KeyedLock()
  const waiting = new Map<string, number>()
  const holders = new Map<string, () => Promise<void> | void>()

  const count = (id: string, change: number) => {
    const now = (waiting.get(id) ?? 0) + change
    if (now) waiting.set(id, now)
    else waiting.delete(id)
  }

  return {
    newLock(id) {
      const work = atWork()
      let end = () => {}
      return {
        async lock(signal, hurry) {
          count(id, 1)
          void holders.get(id)?.()
          end = await turns.acquire([id])
          count(id, -1)
          if (signal.aborted) {
            end()
            throw ERRORS.ABORTED
          }
          holders.set(id, hurry)
          if (waiting.has(id)) void hurry()
        },
        async unlock() {
          holders.delete(id)
          // The library has waited for bytes meanwhile, and forgotten whose work this is.
          await resume(work).then(() => finish(id)).finally(end)
        },
      }
    },
  }
}
