import { Socket } from 'node:net'
import type pg from 'pg'

/** Sends all queries of one moment in one packet: giving a packet to the system costs more than most queries do. */

/** Milliseconds in which a new connection has to bring its first data. */
const answerTimeout = 10_000

/** Sends everything that is written in one turn of the event loop as one packet. */
export class GatheringSocket extends Socket {
  constructor() {
    super()
    const timeout = setTimeout(() => this.destroy(new Error('The connection brings no answer')), answerTimeout)
    this.once('data', () => clearTimeout(timeout)).once('close', () => clearTimeout(timeout))
  }

  override uncork(): void {
    setImmediate(() => super.uncork())
  }
}

/** Runs all queries of one moment on the same connection. They wait for each other, so none may be slow. */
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
