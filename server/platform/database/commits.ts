import { setTimeout as pause } from 'node:timers/promises'
import { type Database, DatabaseLost, type HeldConnection } from './database'

/**
 * Each commit waits for the disk, and whenever that is done PostgreSQL wakes all who wait. With many at once this costs
 * several times as much as their work, so what becomes ready during one commit shares the next.
 */

type Hold = () => Promise<HeldConnection>

interface Write {
  sql: string
  values: unknown[]
  settle(written: Promise<void>): void
}

const mostTogether = 50
/** In characters. All who share a commit wait for each other, so what is long goes alone. */
const longestShared = 20_000
/** Milliseconds that others wait with a write for a document that somebody holds. */
const patience = 20

export function sharedCommits(hold: Hold): Database['write'] {
  const waiting: Write[] = []
  let isCommitting = false

  async function commitAll(): Promise<void> {
    isCommitting = true
    while (waiting.length) {
      const writes = waiting.splice(0, mostTogether)
      const isDone = writes.length > 1 ? commitTogether(hold, writes) : Promise.resolve(false)
      const written = writes.map(async ({ sql, values }) => {
        if (!(await isDone)) await commitAlone(hold, sql, values)
      })
      writes.forEach(({ settle }, place) => settle(written[place]!))
      await Promise.allSettled([isDone])
      await Promise.race([Promise.allSettled(written), pause(patience)])
    }
    isCommitting = false
  }

  return (sql, values) => {
    const length = values.reduce<number>((sum, value) => sum + String(value).length, 0)
    if (length > longestShared) return commitAlone(hold, sql, values)
    return new Promise((settle) => {
      waiting.push({ sql, values, settle })
      if (!isCommitting) void commitAll()
    })
  }
}

/** Whether all have taken effect; if not, none has. */
async function commitTogether(hold: Hold, writes: Write[]): Promise<boolean> {
  const connection = await hold()
  const results = await Promise.allSettled([
    connection.query(`BEGIN; SET LOCAL lock_timeout = ${patience}`),
    ...writes.map(({ sql, values }) => connection.query(sql, values)),
    connection.query('COMMIT'),
  ])
  connection.release()
  const errors = results.flatMap((result) => (result.status === 'rejected' ? [result.reason as unknown] : []))
  const loss = errors.find((error) => error instanceof DatabaseLost)
  // It may have committed before its answer was lost.
  if (loss) throw loss
  return !errors.length
}

export async function commitAlone(hold: Hold, sql: string, values: unknown[]): Promise<void> {
  const connection = await hold()
  try {
    await connection.query(sql, values)
  } finally {
    connection.release()
  }
}
