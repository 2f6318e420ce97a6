import type { Services } from '../services'
import { grownIn } from './documents/history'
import { documentSql } from './documents/sql'
import type { ServerCollection } from './documents/types'
import type { Row } from './engines/database'

const most = 50

interface Found<T> extends Row {
  id: string
  found: T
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
  const sql = `SELECT id, ${found} AS found FROM (
    SELECT id, ${columns} FROM "${collection}" WHERE id > $1 ORDER BY id LIMIT ${most}) AS batch`
  for (let after = ''; ;) {
    closing.throwIfAborted()
    const batch = await database.query<Found<T>>(sql, [after])
    if (!batch.length) return
    after = batch.at(-1)!.id
    yield batch
  }
}
