import { setTimeout as pause } from 'node:timers/promises'
import { Planned } from '../documents/planned'
import { type Database, DatabaseLost, type HeldConnection } from './database'

/**
 * Group commit: the writes that become ready during one commit share the next. Each commit waits for the disk, after
 * which PostgreSQL wakes all processes that wait. With many at once, this costs several times as much as their work.
 */

type Hold = () => Promise<HeldConnection>

interface Write {
  planned: Planned
  settle(written: Promise<void>): void
}

export const mostTogether = 50
/** Characters. All writes of a shared commit wait for each other, so longer ones are committed alone. */
export const longestShared = 20_000
/** Milliseconds that a shared commit waits for a locked document. */
const lockTimeout = 20

export function sharedCommits(hold: Hold): Database['write'] {
  const waiting: Write[] = []
  let isCommitting = false

  async function commitAll(): Promise<void> {
    isCommitting = true
    while (waiting.length) {
      const { together, writes } = nextBatch()
      const isDone = writes.length > 1 ? commitTogether(hold, together) : Promise.resolve(false)
      const written = writes.map(async ({ planned }) => {
        if (!(await isDone)) await commitAlone(hold, planned)
      })
      writes.forEach(({ settle }, place) => settle(written[place]!))
      await Promise.allSettled([isDone])
      await Promise.race([Promise.allSettled(written), pause(lockTimeout)])
    }
    isCommitting = false
  }

  /** Takes the oldest writes. A write that relies on what another changes waits for the next commit. */
  function nextBatch() {
    const together = new Planned()
    const writes = waiting.slice(0, mostTogether).filter(({ planned }) => together.join(planned))
    for (const write of writes) waiting.splice(waiting.indexOf(write), 1)
    return { together, writes }
  }

  return (planned) => {
    if (planned.length > longestShared) return commitAlone(hold, planned)
    return new Promise((settle) => {
      waiting.push({ planned, settle })
      if (!isCommitting) void commitAll()
    })
  }
}

/** True if all writes have taken effect. Otherwise none has. */
async function commitTogether(hold: Hold, together: Planned): Promise<boolean> {
  const { sql, values } = together.statement(true)
  const connection = await hold()
  const results = await Promise.allSettled([
    connection.query(`BEGIN; SET LOCAL lock_timeout = ${lockTimeout}; SET LOCAL enable_seqscan = off`),
    connection.query(sql, values),
    connection.query('COMMIT'),
  ])
  connection.release()
  const errors = results.flatMap((result) => (result.status === 'rejected' ? [result.reason as unknown] : []))
  const loss = errors.find((error) => error instanceof DatabaseLost)
  // The commit may have taken effect before its answer was lost.
  if (loss) throw loss
  return !errors.length
}

async function commitAlone(hold: Hold, planned: Planned): Promise<void> {
  const { sql, values } = planned.statement(true)
  const connection = await hold()
  try {
    await connection.query(sql, values)
  } finally {
    connection.release()
  }
}
