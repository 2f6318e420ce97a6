import { setTimeout as pause } from 'node:timers/promises'
import type { RefusalKind } from '@/both/platform/caller'
import { keptDays, outcomeUnknown } from '@/both/platform/protocol'
import { rowsOf } from './database/documents/planned'
import type { Database } from './database/engines/database'
import type { Session } from './database/session'
import { newId } from './database/store'
import type { Job } from './jobs'
import type { Usage } from './limits/usage'
import type { Services } from './services'
import { hashToken } from './tokens'
import { type TransactionContext, UnitOfWork } from './transaction'

/**
 * Makes calls idempotent. A page repeats a call whose answer was lost, so each call that writes has an idempotency key.
 * Its outcome is stored under that key in the table `calls`, and a repeated call gets the stored outcome.
 */

/** The response to the page: the answer as JSON, or a refusal. */
export type Outcome = { answer?: string } | Refused

export interface Refused {
  refused: string
  kind?: RefusalKind
  /** True for a temporary refusal, as by a limit or an outage: the page may repeat the call. */
  isPassing?: true
  /** True for an unexpected error. The call may never succeed, so later calls do not wait for it. */
  isFault?: boolean
  /** Milliseconds until the call may succeed, if known. */
  wait?: number
}

export interface Call {
  /** The idempotency key. Calls without one are not stored. */
  key?: string
  isRepeated: boolean
  /** True if the call is also stored on the device, so that a second tab may be sending it at the same time. */
  isShared: boolean
  usage: Usage
  run(context: TransactionContext): Promise<unknown> | unknown
  refusalOf(error: unknown): Refused
}

export const forgetOldCalls: Job = {
  at: '20 3 * * *',
  catchUpHours: 24,
  async run({ database, closing }) {
    const some = `SELECT ctid FROM calls WHERE at < now() - interval '${keptDays} days' ORDER BY at LIMIT 1000`
    const forget = `DELETE FROM calls WHERE ctid = ANY (ARRAY(${some})) RETURNING 1`
    // In batches, with pauses in which others use the database: one person may make a million calls in a day.
    while ((await database.query(forget)).length) closing.throwIfAborted()
  },
}

/** Another request with the same key was first to write its row. */
class Overtaken extends Error {}

const answered = (value: unknown): Outcome => ({ answer: JSON.stringify(value) })
/** Says that the outcome is unknown while the database cannot be asked. The page repeats the call. */
const notKnownYet: Refused = { refused: outcomeUnknown, kind: 'outcomeUnknown', isPassing: true }

export async function once(services: Services, call: Call): Promise<Outcome> {
  const { key: given, isRepeated, isShared, usage, run, refusalOf } = call
  const { database } = services
  /** The last state that this request has written into the call's row: `begun` at an early commit, or `ended`. */
  let rowState: 'begun' | 'ended' | undefined
  /** The outcome that this request has written last. `sending` tells it from an equal one of another request. */
  let written = ''
  let hashed: string | undefined
  const key = () => (hashed ??= hashToken(given ?? ''))

  async function commitHook(session: Session, result?: { value: unknown }): Promise<void> {
    const outcome = result ? (written = JSON.stringify({ ...answered(result.value), sending: newId() })) : null
    const conflict = rowState ? 'UPDATE SET outcome = excluded.outcome' : 'NOTHING'
    const sql = `INSERT INTO calls (key, outcome) SELECT key, outcome FROM ${rowsOf('key text, outcome text')}
      ON CONFLICT (key) DO ${conflict} RETURNING 1`
    if (!(await session.insert({ sql, row: JSON.stringify({ key: key(), outcome }) }))) throw new Overtaken()
    rowState = result ? 'ended' : 'begun'
  }

  async function hasEnded(): Promise<boolean> {
    if (rowState !== 'ended') return false
    // `FOR UPDATE` waits for a commit that may still be running after its connection was lost, if it updates the row.
    const sql = 'SELECT outcome FROM calls WHERE key = $1 FOR UPDATE'
    const [row] = await database.query<{ outcome: string | null }>(sql, [key()])
    return row?.outcome === written
  }

  /**
   * Stores a refusal, so that a second tab with the same call gets it too. Only for calls that are stored on a device:
   * visitors could fill the disk, and an earlier request may still be at an outside service, whose outcome has to be
   * written here.
   */
  async function keepRefusal(refused: Refused): Promise<Outcome> {
    const outcome = JSON.stringify(refused)
    const sql = 'INSERT INTO calls (key, outcome) VALUES ($1, $2) ON CONFLICT DO NOTHING RETURNING 1'
    try {
      usage.write({ written: outcome.length, hasGrown: false })
      const [row] = await database.query(sql, [key(), outcome])
      return row ? refused : await firstOutcome(database, key()) ?? refused
    } catch {
      return refused
    }
  }

  /** A retry follows a rollback, which has removed the call's row too. */
  const runAnew = (context: TransactionContext) => {
    rowState = undefined
    return run(context)
  }

  try {
    const first = given && isRepeated && (await firstOutcome(database, key()))
    if (first) return first
  } catch (error) {
    refusalOf(error)
    return notKnownYet
  }

  let outcome: Outcome
  try {
    const unit = new UnitOfWork(services, usage)
    outcome = answered(await unit.run(runAnew, given ? commitHook : undefined, hasEnded))
    if (rowState !== 'begun') return outcome
  } catch (error) {
    // Another request with the same key, perhaps from a second tab, may have succeeded and made this one fail.
    const first = given && !rowState && (await firstOutcome(database, key()).catch(() => notKnownYet))
    if (first) return first
    const refused = outcome = refusalOf(error)
    if (!rowState) return given && isShared && !refused.isPassing ? keepRefusal(refused) : refused
  }
  return settle(database, key(), outcome).catch((error: unknown) => {
    refusalOf(error)
    return rowState === 'ended' ? notKnownYet : outcome
  })
}

/**
 * Stores the final outcome of a call that has a row, unless there is one: a failed commit may only have lost its
 * answer. A refusal is stored without `isPassing`, since what has partly happened must not be repeated.
 */
async function settle(database: Database, key: string, outcome: Outcome): Promise<Outcome> {
  const lasting = 'refused' in outcome ? { refused: outcome.refused, kind: outcome.kind } : outcome
  const [row] = await database.query<{ outcome: string }>(
    'UPDATE calls SET outcome = coalesce(outcome, $2) WHERE key = $1 RETURNING outcome',
    [key, JSON.stringify(lasting)],
  )
  return row ? JSON.parse(row.outcome) as Outcome : outcome
}

/**
 * Returns the stored outcome. After an early commit a call has a row without one until it ends, so this waits for it.
 * If that takes a minute, the call's process has died.
 */
async function firstOutcome(database: Database, key: string): Promise<Outcome | undefined> {
  for (;; await pause(100)) {
    const [row] = await database.query<{ outcome: string | null; isStale: boolean }>(
      `SELECT outcome, at < now() - interval '1 minute' AS "isStale" FROM calls WHERE key = $1`,
      [key],
    )
    if (!row) return undefined
    if (row.outcome) return JSON.parse(row.outcome) as Outcome
    if (row.isStale) return { refused: outcomeUnknown, kind: 'outcomeUnknown' }
  }
}
