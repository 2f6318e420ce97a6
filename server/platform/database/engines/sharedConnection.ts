import { Socket } from 'node:net'
import type pg from 'pg'

/** To hand a packet to the system costs more than most questions do, so all of one moment travel together. */

/** In milliseconds. Then nobody is there, or no word of his arrives. */
const longestKnocking = 10_000

/** Sends in one packet what is written in one turn of the event loop. */
export class GatheringSocket extends Socket {
  constructor() {
    super()
    const knocking = setTimeout(() => this.destroy(new Error('The connection brings no answer')), longestKnocking)
    this.once('data', () => clearTimeout(knocking)).once('close', () => clearTimeout(knocking))
  }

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
