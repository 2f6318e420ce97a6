import { Socket } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import type pg from 'pg'
import { askAnew } from './outage'

/**
 * A line may die without a word. The system would wait on it for a quarter of an hour, and so would whoever has asked
 * there, with all whose commits follow. A slow statement is as silent, but the server says that it works at it.
 */

/** In milliseconds: then a silent connection is asked, and if it stays silent for as long again, judged. */
export const patience = { silence: 3000 }

/** In the middle of a long question or answer a server counts as active, also if its line has died. */
const atWork = `SELECT pid FROM pg_stat_activity WHERE wait_event_type IS DISTINCT FROM 'Client'`

export function watchSilence(options: pg.ClientConfig) {
  let looking: Promise<unknown[] | undefined> | undefined

  /** The processes that wait for no client; none where nobody answers. Unknown where the server does not let us in. */
  const lookForWork = () => (looking ??= askAnew(options, atWork)
    .then((rows) => rows.map(({ pid }) => pid), ({ message }: Error) => (/timeout/.test(message) ? [] : undefined))
    .finally(() => (looking = undefined)))

  return (client: pg.Client): void => {
    const { stream } = client.connection
    if (!(stream instanceof Socket)) return
    let process: number | undefined
    let isAsked = false
    // A pooler has given the client a number of its own.
    client.query<{ pid: number }>('SELECT pg_backend_pid() AS pid')
      .then(({ rows }) => (process = rows[0]?.pid), () => {})

    const judge = async (): Promise<void> => {
      const working = await lookForWork()
      // What it has just answered is on its way.
      await pause(1000, undefined, { ref: false })
      if (isAsked && working && !working.includes(process)) stream.destroy(new Error('The connection has died'))
      else stream.setTimeout(patience.silence)
    }

    stream.setTimeout(patience.silence)
    stream.on('data', () => (isAsked = false))
    stream.on('timeout', () => {
      if (isAsked) return void judge()
      isAsked = true
      // Behind a long question that goes no further, this one is no sign of life of ours.
      stream.setTimeout(patience.silence)
      client.query('SELECT 1').catch(() => {})
    })
  }
}
