import { Socket } from 'node:net'
import type pg from 'pg'

/** To hand a packet to the system costs more than most questions do, so all of one moment travel together. */

/** Sends in one packet what is written in one turn of the event loop. */
export class GatheringSocket extends Socket {
  override uncork(): void {
    setImmediate(() => super.uncork())
  }
}

/** Gives all who ask in the same moment one connection. Nobody may ask there what takes long. */
export function sharedConnection(pool: pg.Pool) {
  let moment: { client: Promise<pg.PoolClient>; users: number } | undefined

  return async <R>(ask: (client: pg.PoolClient) => Promise<R>): Promise<R> => {
    const shared = (moment ??= begin())
    shared.users++
    try {
      return await ask(await shared.client)
    } finally {
      leave(shared)
    }
  }

  function begin() {
    const shared = { client: pool.connect(), users: 1 }
    setImmediate(() => {
      moment = undefined
      leave(shared)
    })
    return shared
  }

  function leave(shared: NonNullable<typeof moment>): void {
    if (!--shared.users) shared.client.then((client) => client.release(), () => {})
  }
}
