import { setTimeout as pause } from 'node:timers/promises'
import { type Database, DatabaseLost, NoConnection } from '@/server/platform/database/engines/database'
import { carriedOn } from '@/server/platform/limits/work'
import { luckOf } from '../luck'
import { testServer } from './support'

const chance = 1 / 120

/** What a call writes is stored with its outcome. Follow-ups, which may fail by themselves, are spared. */
const isOfCall = (sql: string) => sql.includes('INTO calls')

/**
 * A server whose database now and then fails those who change something: it stands still for a moment, is not reached,
 * has no room, or loses the answer to what it has stored. People notice nothing of it: their pages send the call again.
 */
export async function roughServer() {
  const server = await testServer()
  const { services } = server
  const { hold, write, shared } = services.database
  const luck = luckOf('database')
  const happens = () => luck() < chance

  async function roughly<R>(commit: () => Promise<R>): Promise<R> {
    if (happens()) await carriedOn(() => pause(300))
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
