import { randomBytes } from 'node:crypto'
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { Database, Row } from '@/server/platform/database/engines/database'

/** Returns random text, which cannot be compressed. */
export const noise = (length: number) => randomBytes(length).toString('base64').slice(0, length)

export const megabytesIn = (folder: string) => readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .reduce((sum, file) => sum + statSync(join(folder, file)).size, 0) / 1e6

/** Returns how many blocks the database reads for queries during `act`. Unlike time, this does not depend on load. */
export async function blocksReadFor(database: Database, act: () => Promise<unknown>): Promise<number> {
  let blocks = 0
  const counting = ({ query }: Pick<Database, 'query'>): Database['query'] => async (sql, values) => {
    if (sql.startsWith('SELECT')) {
      const [row] = await query<Explained>(`EXPLAIN (ANALYZE, BUFFERS, FORMAT JSON) ${sql}`, values)
      const { Plan: plan } = row!['QUERY PLAN'][0]
      blocks += plan['Shared Hit Blocks'] + plan['Shared Read Blocks']
    }
    return query(sql, values)
  }
  const { query, hold } = database
  const holdCounting = async () => {
    const connection = await hold()
    return { ...connection, query: counting(connection) }
  }
  Object.assign(database, { query: counting({ query }), hold: holdCounting })
  await act().finally(() => Object.assign(database, { query, hold }))
  return blocks
}

interface Explained extends Row {
  'QUERY PLAN': [{ Plan: Record<'Shared Hit Blocks' | 'Shared Read Blocks', number> }]
}
