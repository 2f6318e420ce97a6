import { readOrder } from '@/both/platform/order'
import { clauses, soughtName } from '@/both/platform/selector'
import type { Database, Row } from '../database/database'
import type { ServerCollection } from '../database/schema'
import { fieldSql, orderSql, parted, pickSql, SqlText, unpackedInTime } from '../database/sql'
import { readTogether } from '../database/together'
import type { Query } from './liveQuery'

/** A document as a live query begins with it. */
export interface SnapshotRow extends Row {
  id: string
  version: number
  /** What the query is ordered by, if it is cut. */
  value: unknown
  /** The chosen fields as JSON. */
  text: string
}

/** One for which a statement had no time left. */
interface LateRow extends Row {
  id: string
  version: number
  text: null
}

const isLate = (row: SnapshotRow | LateRow): row is LateRow => row.text === null

/**
 * More than the largest studio has clients, or than a client does in ten years, with all that was planned anew. No page
 * could show more, and everybody else waits for their ids.
 */
const mostFollowed: { [K in ServerCollection]?: number } = { calEvents: 50_000 }
const mostUsually = 100_000

/** To find them again by their ids takes next to nothing. */
const mostAtOnce = 100

interface Reader {
  /** Whether nobody waits for them any more. */
  isOver(): boolean
  /** Hears how many bytes of them have come into memory. */
  hold(bytes: number): void
}

/**
 * Reads the documents that there are now. A long list is read in parts, between which everybody else has his turn. So
 * each document is as it was at its own moment. What has changed since the first part is left out of the later ones:
 * the change itself brings it.
 */
export async function snapshotOf(query: Query, database: Database, reader: Reader): Promise<SnapshotRow[]> {
  const { collection, selector, fields, order = '_id', limit } = query
  const isCut = limit !== undefined
  const { finding, sifting } = isCut ? { finding: clauses(selector), sifting: [] } : parted(collection, selector)

  /** The statement, and its values, for those that `choose` names as SQL. */
  function reading(choose: (sql: SqlText) => string): [string, unknown[]] {
    const sql = new SqlText()
    const text = `SELECT id, version, ${isCut ? fieldSql(readOrder(order).field) : 'NULL'} AS value,
      CASE WHEN doc IS NOT NULL THEN (${pickSql(sql, fields)})::text END AS text
      FROM ${unpackedInTime(collection, choose(sql))} WHERE doc IS NULL OR (${sql.all(sifting)})`
    return [text, sql.values]
  }

  const rows: SnapshotRow[] = []
  const late: LateRow[] = []
  const take = (found: (SnapshotRow | LateRow)[]) => {
    for (const row of found) {
      if (isLate(row)) late.push(row)
      else rows.push(row)
    }
    reader.hold(found.reduce((sum, { text }) => sum + (text?.length ?? 0), 0))
  }
  const first = reading((sql) => `${sql.all(finding, !isCut)}${cutSql(sql, query)}`)
  take(await readTogether<SnapshotRow | LateRow>(database, ...first))
  const mostRows = rows.length + late.length
  while (late.length && !reader.isOver()) {
    const some = late.splice(0, mostAtOnce)
    take(await database.query<SnapshotRow | LateRow>(...reading((sql) => sql.asFound(some))))
  }
  // In a list that is cut, another may belong where one has changed.
  const isWhole = !isCut || rows.length === mostRows || reader.isOver()
  return isWhole ? rows : snapshotOf(query, database, reader)
}

function cutSql(sql: SqlText, { collection, selector, order = '_id', limit }: Query): string {
  if (limit === undefined) return ` LIMIT ${mostFollowed[collection] ?? mostUsually}`
  // In a list that is cut by name the nearest names come first.
  const sought = order === 'name' ? soughtName(selector) : undefined
  return ` ORDER BY ${sought ? sql.nearestFirst(sought) : orderSql(order)} LIMIT ${sql.value(limit)}::int`
}
