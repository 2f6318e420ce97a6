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
 * Reads a whole collection in small batches, for nightly jobs, and evaluates the SQL `expression` for each document
 * `doc`. Throws when the server closes, so that a part of the collection is not taken for all of it. `grown` names the
 * records whose history (`history.ts`) the expression needs: adding it takes ten times as long.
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
