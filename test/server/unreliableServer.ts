import { setTimeout as pause } from 'node:timers/promises'
import { type Database, DatabaseLost, NoConnection } from '@/server/platform/database/engines/database'
import { resumeAfter } from '@/server/platform/limits/work'
import { randomOf } from '../random'
import { testServer } from './support'

const chance = 1 / 120

/** True for the statement that stores a call's outcome with its changes. Follow-ups are spared: they may fail alone. */
const isOfCall = (sql: string) => sql.includes('INTO calls')

/**
 * Starts a server whose database sometimes fails when a call is stored: it pauses, cannot be reached, has no space, or
 * loses the answer to a commit. People do not notice it, since their pages repeat the call.
 */
export async function unreliableServer() {
  const server = await testServer()
  const { services } = server
  const { hold, write, shared } = services.database
  const luck = randomOf('database')
  const happens = () => luck() < chance

  async function roughly<R>(commit: () => Promise<R>): Promise<R> {
    if (happens()) await resumeAfter(() => pause(300))
    if (happens()) throw new NoConnection()
    if (happens()) throw Object.assign(new Error('No space left on device'), { code: '53100' })
    const isLost = happens()
    const stored = await commit()
    if (isLost) throw new DatabaseLost()
    return stored
  }

  const rough: Pick<Database, 'hold' | 'write'> = {
    async hold() {
      const connection = await hold()
      let isCall = false
      return {
        ...connection,
        query(sql, values) {
          isCall ||= isOfCall(sql)
          const ask = () => connection.query<never>(sql, values)
          return isCall && sql === 'COMMIT' ? roughly(ask) : ask()
        },
      }
    },
    write: (planned) =>
      isOfCall(planned.statement(shared).sql) ? roughly(() => write(planned)) : write(planned),
  }
  Object.assign(services.database, rough)
  return server
}
