import { compareRanks, rankOf, readOrder } from '@/both/platform/order'
import { soughtName, valueAt } from '@/both/platform/selector'
import type { Document } from '@/collections/types'
import { pick } from '../database/documents/fields'
import { grownLists, whole } from '../database/documents/history'
import {
  fieldSql, isOrdered, listsSql, orderSql, pickSql, splitClauses, SqlText, unpackedInTime,
} from '../database/documents/sql'
import type { ServerCollection } from '../database/documents/types'
import type { Database, Row } from '../database/engines/database'
import { readTogether } from '../database/engines/together'
import type { Query } from './liveQuery'

/** A document as a live query begins with it. */
export interface SnapshotRow extends Row {
  id: string
  version: number
  /** What the query is ordered by, if it is cut. */
  value: unknown
  /** The chosen fields as JSON. */
  text: string
  /** Those of them that lie apart, and are still to be added. */
  history?: string | null
}

/** One that is still to be read. */
interface Late extends Row {
  id: string
  version: number
}

/** A statement had no time left for it. */
interface LateRow extends Late {
  text: null
  history?: null
}

const isLate = (row: SnapshotRow | LateRow): row is LateRow => row.text === null

/**
 * More than the largest studio has clients, or than a client does in ten years, with all that was planned anew. No page
 * could show more, and everybody else waits for their ids.
 */
const mostFollowed: { [K in ServerCollection]?: number } = { calEvents: 50_000 }
const mostUsually = 100_000
/** Of the documents for which there was no time. By their ids they are found in next to none. */
const mostFoundAgain = 100

type Written = (sql: SqlText) => string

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
  const { collection, selector, fields, order = '_id', limit = mostFollowed[collection] ?? mostUsually } = query
  const isCut = query.limit !== undefined
  const { finding, sifting } = splitClauses(collection, selector)
  const lists = grownLists(collection, fields)
  const isLong = 'doc IS NOT NULL AND history IS NOT NULL'
  const history = lists.length ? `, CASE WHEN ${isLong} THEN ${listsSql(lists)} END AS history` : ''

  /** The statement, and its values, for those that `choose` names as SQL. */
  function reading(choose: Written, end: Written = () => ''): [string, unknown[]] {
    const sql = new SqlText()
    const text = `SELECT id, version, ${isCut ? fieldSql(readOrder(order).field) : 'NULL'} AS value,
      CASE WHEN doc IS NOT NULL THEN (${pickSql(sql, fields)})::text END AS text${history}
      FROM ${unpackedInTime(collection, choose(sql), !!history)}
      WHERE doc IS NULL OR (${sql.all(sifting)})${end(sql)}`
    return [text, sql.values]
  }
  const found: Written = (sql) => `${sql.all(finding, true)}${isCut ? ` ORDER BY ${cutSql(sql, query)}` : ''}`

  const rows: SnapshotRow[] = []
  /** The next ones at the end: to take a few from the beginning of many would move all the others. */
  let late: Late[] = []
  const take = (read: (SnapshotRow | LateRow)[]) => {
    for (const row of read) if (!isLate(row)) rows.push(withHistory(query, row))
    for (const row of read.toReversed()) if (isLate(row)) late.push(row)
    reader.hold(read.reduce((sum, { text, history }) => sum + (text?.length ?? 0) + (history?.length ?? 0), 0))
  }
  const takeLate = async () => {
    while (late.length && rows.length < limit && !reader.isOver()) {
      const some = late.splice(-Math.min(mostFoundAgain, limit - rows.length))
      take(await database.query<SnapshotRow | LateRow>(...reading((sql) => sql.asFound(some))))
    }
  }
  if (isCut && !isOrdered(collection, order)) late = await inOrder(query, database, reader)
  else {
    const cut: Written = (sql) => ` LIMIT ${sql.value(limit)}::int`
    const first = await readTogether<SnapshotRow | LateRow>(database, ...reading(found, cut))
    take(first)
    await takeLate()
    if (isCut && first.length === limit && rows.length < limit) {
      // Some of the late ones did not belong to it, and those behind them take their places.
      const sql = new SqlText()
      const all = `SELECT id, version FROM "${collection}" WHERE ${found(sql)}`
      const known = new Set(rows.map(({ id }) => id))
      late = (await database.query<Late>(all, sql.values)).filter(({ id }) => !known.has(id)).toReversed()
    }
  }
  await takeLate()
  return rows
}

/** The database would take several times as long to put a long document together. */
function withHistory({ collection, fields }: Query, { history: text, ...row }: SnapshotRow): SnapshotRow {
  if (!text) return row
  const document = whole(collection, { rest: JSON.parse(row.text) as Document, history: { key: '', text } })
  return { ...row, text: JSON.stringify(pick(document, fields)) }
}

/**
 * All that a list is cut from, the first at the end. To sort them itself the database would unpack them in one go,
 * so it only gives the values, in parts.
 */
async function inOrder(
  { collection, selector, order = '_id' }: Query, database: Database, reader: Reader,
): Promise<Late[]> {
  const { field, descending } = readOrder(order)
  const rows = await snapshotOf({ collection, selector, fields: [field] }, database, reader)
  return rows
    .map(({ id, version, text }) => ({ id, version, rank: rankOf(id, valueAt(JSON.parse(text) as Document, field)) }))
    .sort((one, other) => compareRanks(other.rank, one.rank, descending))
}

function cutSql(sql: SqlText, { selector, order = '_id' }: Query): string {
  // In a list that is cut by name the nearest names come first.
  const sought = order === 'name' ? soughtName(selector) : undefined
  return sought ? sql.nearestFirst(sought) : orderSql(order)
}
