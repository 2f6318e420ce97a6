import type { Services } from '../services'
import type { Row } from './database'
import { grownIn } from './history'
import type { ServerCollection } from './schema'
import { documentSql, isInTime } from './sql'

const most = 1000

interface Found<T> extends Row {
  id: string
  found: T
  /** Whether there was time left for it in its batch. */
  isBegun: boolean
}

/**
 * Goes through a whole collection for a job of the night, in batches that hold up nobody. Gives for each document what
 * the SQL expression makes of `doc`. It fails when the server closes: half of a collection must not pass for all of it.
 * `grown` names the records of which that needs the history (`history.ts`): to add it takes ten times as long.
 */
export async function* batchesOf<T>(
  { database, closing }: Pick<Services, 'database' | 'closing'>, collection: ServerCollection, expression: string,
  grown = grownIn(collection),
): AsyncGenerator<{ id: string; found: T }[]> {
  const [columns, found] = grown.length
    ? ['doc, history', `(SELECT ${expression} FROM (SELECT ${documentSql(grown)} AS doc) AS whole)`]
    : ['doc', expression]
  const sql = `SELECT id, "isBegun", CASE WHEN "isBegun" THEN ${found} END AS found FROM (
    SELECT id, ${columns}, ${isInTime} AS "isBegun" FROM (
      SELECT id, ${columns} FROM "${collection}" WHERE id > $1 ORDER BY id LIMIT ${most}
    ) AS next OFFSET 0) AS batch`
  for (let after = ''; ;) {
    closing.throwIfAborted()
    const rows = await database.query<Found<T>>(sql, [after])
    if (!rows.length) return
    const batch = rows.filter(({ isBegun }) => isBegun)
    after = batch.at(-1)?.id ?? after
    yield batch
  }
}
