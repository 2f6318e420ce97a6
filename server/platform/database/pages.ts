import type { Services } from '../services'
import type { ServerCollection } from './schema'

/** What a part may take, in milliseconds, before the next one is smaller. */
const patience = 20
const most = 1000

/**
 * Goes through a whole collection for a job of the night, in parts that hold up nobody. Gives for each document what
 * the SQL expression makes of `doc`. It fails when the server closes: half of a collection must not pass for all of it.
 */
export async function* pagesOf<T>(
  { database, closing }: Pick<Services, 'database' | 'closing'>, collection: ServerCollection, expression: string,
): AsyncGenerator<{ id: string; found: T }[]> {
  const sql = `SELECT id, ${expression} AS found FROM "${collection}" WHERE id > $1 ORDER BY id LIMIT $2`
  for (let after = '', size = 10; ;) {
    closing.throwIfAborted()
    const began = performance.now()
    const page = await database.query<{ id: string; found: T }>(sql, [after, size])
    const last = page.at(-1)
    if (!last) return
    size = performance.now() - began > patience ? Math.ceil(size / 2) : Math.min(size * 2, most)
    after = last.id
    yield page
  }
}
