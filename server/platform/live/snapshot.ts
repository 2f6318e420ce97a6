import { compareRanks, rankOf, readOrder } from '@/both/platform/order'
import { searchOf, valueAt } from '@/both/platform/selector'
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

/** A document in the first result of a live query. */
export interface SnapshotRow extends Row {
  id: string
  version: number
  /** The value by which a limited query is sorted. */
  value: unknown
  /** The chosen fields as JSON. */
  text: string
  /** Selected lists from the history (`history.ts`), which are still to be added to `text`. */
  history?: string | null
}

/** A document that was found, and is still to be read. */
interface Late extends Row {
  id: string
  version: number
}

/** A document for which the statement had no time left. */
interface LateRow extends Late {
  text: null
  history?: null
}

const isLate = (row: SnapshotRow | LateRow): row is LateRow => row.text === null

/**
 * Documents that a query can return: more than the largest studio has clients, or than the tasks of a client in ten
 * years, even if all were planned again. No page could show more, and everybody else waits while their ids are read.
 */
const mostFollowed: { [K in ServerCollection]?: number } = { calEvents: 50_000 }
const mostUsually = 100_000
/** Late documents that are read by one statement. Finding them by their ids takes hardly any time. */
const mostFoundAgain = 100

type Written = (sql: SqlText) => string

interface Reader {
  /** True once nobody waits for the documents any more. */
  isOver(): boolean
  /** Called with the bytes of the documents that were read into memory. */
  hold(bytes: number): void
}

/**
 * Reads the current documents. A long list is read in parts, between which others get their turn, so each document is
 * as it was at its own moment. Documents that have changed since the first part are left out of later parts: the change
 * itself brings them.
 */
export async function snapshotOf(query: Query, database: Database, reader: Reader): Promise<SnapshotRow[]> {
  const { collection, selector, fields, order = '_id', limit = mostFollowed[collection] ?? mostUsually } = query
  const isLimited = query.limit !== undefined
  const { finding, sifting } = splitClauses(collection, selector)
  const lists = grownLists(collection, fields)
  const isLong = 'doc IS NOT NULL AND history IS NOT NULL'
  const history = lists.length ? `, CASE WHEN ${isLong} THEN ${listsSql(lists)} END AS history` : ''

  /** Returns the statement with its values, for the documents that `choose` selects in SQL. */
  function reading(choose: Written, end: Written = () => ''): [string, unknown[]] {
    const sql = new SqlText()
    const text = `SELECT id, version, ${isLimited ? fieldSql(readOrder(order).field) : 'NULL'} AS value,
      CASE WHEN doc IS NOT NULL THEN (${pickSql(sql, fields)})::text END AS text${history}
      FROM ${unpackedInTime(collection, choose(sql), !!history)}
      WHERE doc IS NULL OR (${sql.all(sifting)})${end(sql)}`
    return [text, sql.values]
  }
  const found: Written = (sql) => `${sql.all(finding, true)}${isLimited ? ` ORDER BY ${cutSql(sql, query)}` : ''}`

  const rows: SnapshotRow[] = []
  /** Documents to be read later, the next ones at the end: removing them from the beginning would move all others. */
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
  if (isLimited && !isOrdered(collection, order)) late = await inOrder(query, database, reader)
  else {
    const cut: Written = (sql) => ` LIMIT ${sql.value(limit)}::int`
    const first = await readTogether<SnapshotRow | LateRow>(database, ...reading(found, cut))
    take(first)
    await takeLate()
    if (isLimited && first.length === limit && rows.length < limit) {
      // Some late documents did not match, so those behind them take their places.
      const sql = new SqlText()
      const all = `SELECT id, version FROM "${collection}" WHERE ${found(sql)}`
      const known = new Set(rows.map(({ id }) => id))
      late = (await database.query<Late>(all, sql.values)).filter(({ id }) => !known.has(id)).toReversed()
    }
  }
  await takeLate()
  return rows
}

/** Adds the history to a document. The database would take several times as long for a long one. */
function withHistory({ collection, fields }: Query, { history: text, ...row }: SnapshotRow): SnapshotRow {
  if (!text) return row
  const document = whole(collection, { rest: JSON.parse(row.text) as Document, history: { key: '', text } })
  return { ...row, text: JSON.stringify(pick(document, fields)) }
}

/**
 * Returns all documents from which a limited list is taken, the first one at the end. The database only reads their
 * values, in parts: to sort them itself, it would decompress all documents in one go.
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
  // A limited list by name begins with the names closest to the search text.
  const search = order === 'name' ? searchOf(selector) : undefined
  return search ? sql.nearestFirst(search) : orderSql(order)
}
