import { setTimeout as pause } from 'node:timers/promises'
import { DatabaseLost } from './database/engines/database'
import type { Services } from './services'

/** Runs work that nobody waits for, and repeats it after an outage of the database. */
export async function retryAfterOutage<R>(
  { closing }: Pick<Services, 'closing'>, work: () => Promise<R> | R,
): Promise<R> {
  for (;; await pause(1000)) {
    try {
      return await work()
    } catch (error) {
      if (!(error instanceof DatabaseLost) || closing.aborted) throw error
    }
  }
}
