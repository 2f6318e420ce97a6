import { Socket } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import type pg from 'pg'
import { askAnew } from './outage'

/**
 * Finds dead connections. The system would need a quarter of an hour for that, while the stuck query and all later
 * commits wait. A slow statement is just as silent, so the server is asked whether it still works on it.
 */

/** Milliseconds of silence until a connection is tested, and the same again until it is judged. */
export const patience = { silence: 3000 }

/** Not by `state`, which stays `active` if a connection dies in the middle of a long query or answer. */
const atWork = `SELECT pid FROM pg_stat_activity WHERE wait_event_type IS DISTINCT FROM 'Client'`

export function watchSilence(options: pg.ClientConfig) {
  let looking: Promise<unknown[] | undefined> | undefined

  /** Returns the server's processes that do not wait for a client: none on a timeout, `undefined` on a refusal. */
  const lookForWork = () => (looking ??= askAnew(options, atWork)
    .then((rows) => rows.map(({ pid }) => pid), ({ message }: Error) => (/timeout/.test(message) ? [] : undefined))
    .finally(() => (looking = undefined)))

  return (client: pg.Client): void => {
    const { stream } = client.connection
    if (!(stream instanceof Socket)) return
    let process: number | undefined
    let isAsked = false
    // Behind a pooler, `client.processID` is not that of the server.
    client.query<{ pid: number }>('SELECT pg_backend_pid() AS pid')
      .then(({ rows }) => (process = rows[0]?.pid), () => {})

    const judge = async (): Promise<void> => {
      const working = await lookForWork()
      // An answer may be on its way.
      await pause(1000, undefined, { ref: false })
      if (isAsked && working && !working.includes(process)) stream.destroy(new Error('The connection has died'))
      else stream.setTimeout(patience.silence)
    }

    stream.setTimeout(patience.silence)
    stream.on('data', () => (isAsked = false))
    stream.on('timeout', () => {
      if (isAsked) return void judge()
      isAsked = true
      // Restarts the timeout here: the query below may be held back by an earlier one, and then does not restart it.
      stream.setTimeout(patience.silence)
      client.query('SELECT 1').catch(() => {})
    })
  }
}
