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
 * A page sends a call again when its answer was lost. Calls that write are remembered, and take effect once: each has
 * an idempotency key.
 */

/** What the page is told: the answer as JSON, if there is one, or why the call was refused. */
export type Outcome = { answer?: string } | Refused

export interface Refused {
  refused: string
  kind?: RefusalKind
  /** It says nothing about the call itself, which may be sent again. */
  isPassing?: true
  /** Nobody knows whether it will ever succeed, so later calls do not wait for it. */
  isFault?: boolean
  /** The milliseconds until it may succeed, where that is known. */
  wait?: number
}

export interface Call {
  /** The same for each sending of one call by one caller. Without it nothing is remembered. */
  key?: string
  isRepeated: boolean
  /** It waits on the device, where a second tab may be sending it too. */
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
    // Between two parts everybody else has his turn: one person may make a million calls in a day.
    while ((await database.query(forget)).length) closing.throwIfAborted()
  },
}

/** Another sending of the same call was quicker. */
class Overtaken extends Error {}

const answered = (value: unknown): Outcome => ({ answer: JSON.stringify(value) })
/** The database will know, once it can be asked. */
const notKnownYet: Refused = { refused: outcomeUnknown, kind: 'outcomeUnknown', isPassing: true }

export async function once(services: Services, call: Call): Promise<Outcome> {
  const { key: given, isRepeated, isShared, usage, run, refusalOf } = call
  const { database } = services
  /** What the call's row says, if this sending has written it. */
  let noted: 'begun' | 'ended' | undefined
  /** The outcome that this sending has written last. Another one may have come to the same answer. */
  let written = ''
  let hashed: string | undefined
  const key = () => (hashed ??= hashToken(given ?? ''))

  async function commitHook(session: Session, result?: { value: unknown }): Promise<void> {
    const outcome = result ? (written = JSON.stringify({ ...answered(result.value), sending: newId() })) : null
    const conflict = noted ? 'UPDATE SET outcome = excluded.outcome' : 'NOTHING'
    const sql = `INSERT INTO calls (key, outcome) SELECT key, outcome FROM ${rowsOf('key text, outcome text')}
      ON CONFLICT (key) DO ${conflict} RETURNING 1`
    if (!(await session.insert({ sql, row: JSON.stringify({ key: key(), outcome }) }))) throw new Overtaken()
    noted = result ? 'ended' : 'begun'
  }

  async function hasEnded(): Promise<boolean> {
    if (noted !== 'ended') return false
    // A commit whose line was cut may still be under way, and holds the row where there was one before.
    const sql = 'SELECT outcome FROM calls WHERE key = $1 FOR UPDATE'
    const [row] = await database.query<{ outcome: string | null }>(sql, [key()])
    return row?.outcome === written
  }

  /**
   * What was refused here does not happen in the second tab a moment later. Of others nothing is kept: visitors could
   * fill the disk, and an earlier sending may just be doing at an outside service what then has to be written down.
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

  /** It runs again only where nothing of it has been committed. */
  const runAnew = (context: TransactionContext) => {
    noted = undefined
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
    if (noted !== 'begun') return outcome
  } catch (error) {
    // Another sending, of this page or a second tab, may have done the very thing that made this one fail.
    const first = given && !noted && (await firstOutcome(database, key()).catch(() => notKnownYet))
    if (first) return first
    const refused = outcome = refusalOf(error)
    if (!noted) return given && isShared && !refused.isPassing ? keepRefusal(refused) : refused
  }
  return settle(database, key(), outcome).catch((error: unknown) => {
    refusalOf(error)
    return noted === 'ended' ? notKnownYet : outcome
  })
}

/**
 * Gives a call that has committed something its outcome, unless it has one: a commit that failed may only have lost its
 * answer. What has happened in part does not happen again, so then no refusal is passing.
 */
async function settle(database: Database, key: string, outcome: Outcome): Promise<Outcome> {
  const lasting = 'refused' in outcome ? { refused: outcome.refused, kind: outcome.kind } : outcome
  const [row] = await database.query<{ outcome: string }>(
    'UPDATE calls SET outcome = coalesce(outcome, $2) WHERE key = $1 RETURNING outcome',
    [key, JSON.stringify(lasting)],
  )
  return row ? JSON.parse(row.outcome) as Outcome : outcome
}

/** A call that has committed early has no outcome until it ends. One that takes a minute has died with its process. */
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
