import { readOrder } from '@/both/platform/order'
import { soughtName } from '@/both/platform/selector'
import type { Database, Row } from '../database/database'
import { fieldSql, firstUnpacked, orderSql, pickSql, SqlText, unpacked } from '../database/sql'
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

/**
 * Reads the documents that there are now. `isOver` says that nobody waits for them any more, and `hold` hears how many
 * bytes of them have come into memory.
 */
export type SnapshotReader = (isOver: () => boolean, hold: (bytes: number) => void) => Promise<SnapshotRow[]>

const lengthOf = (rows: SnapshotRow[]) => rows.reduce((sum, { text }) => sum + text.length, 0)

export const snapshotReader = (query: Query, database: Database): SnapshotReader =>
  (query.limit === undefined ? wholeReader(query, database) : cutReader(query, query.limit, database))

function cutReader(query: Query, limit: number, database: Database): SnapshotReader {
  const { collection, selector, fields, order = '_id' } = query
  const sql = new SqlText()
  // In a list that is cut by name the nearest names come first.
  const sought = order === 'name' ? soughtName(selector) : undefined
  const ordered = sought ? sql.nearestFirst(sought) : orderSql(order)
  const reading = `SELECT id, version, ${fieldSql(readOrder(order).field)} AS value,
    (${pickSql(sql, fields)})::text AS text
    FROM ${unpacked(collection, `${sql.where(selector)} ORDER BY ${ordered} LIMIT ${sql.value(limit)}::int`)}`
  return async (_, hold) => {
    const rows = await readTogether<SnapshotRow>(database, reading, sql.values)
    hold(lengthOf(rows))
    return rows
  }
}

/**
 * A long list is read in parts, between which everybody else has his turn on the embedded database. So each document is
 * as it was at its own moment; whoever follows them hears what has changed since the first.
 */
function wholeReader({ collection, selector, fields }: Query, database: Database): SnapshotReader {
  const sql = new SqlText()
  const where = sql.where(selector)
  const picked = `(${pickSql(sql, fields)})::text`
  const first = `SELECT id, version, part, CASE WHEN part = 0 THEN ${picked} END AS text
    FROM ${firstUnpacked(collection, where)}`
  const chosen = `id IN (SELECT jsonb_array_elements_text($${sql.values.length + 1}::jsonb))`
  // It may have ceased to match in the meantime. Only these are unpacked to see that.
  const later = `SELECT id, version, ${picked} AS text FROM ${unpacked(collection, chosen)} WHERE ${where}`

  return async (isOver, hold) => {
    const found = await readTogether<SnapshotRow & { part: number }>(database, first, sql.values)
    const rows: SnapshotRow[] = found.filter(({ part }) => !part)
    hold(lengthOf(rows))
    const parts: string[][] = []
    for (const { id, part } of found) if (part) (parts[part] ??= []).push(id)
    for (const ids of parts.filter(Boolean)) {
      if (isOver()) break
      const more = await database.query<SnapshotRow>(later, [...sql.values, JSON.stringify(ids)])
      hold(lengthOf(more))
      rows.push(...more)
    }
    return rows
  }
}
