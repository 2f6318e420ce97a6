import type { Change } from './changes'
import { historyJson } from './history'
import type { ServerCollection } from './types'

interface Statement {
  sql: string
  values: unknown[]
}

/** A row to be written, as JSON, and its statement, which takes a list of such rows and returns one per success. */
export interface Insertion {
  sql: string
  row: string
}

/** A document to be written. Without a `text` it stays as it is, and only its version is checked. */
export interface PlannedWrite {
  change: Change
  text?: string
}

interface Columns {
  names: string
  types: string
  values: string
}

/** The SQL error code of a conflict: a document has changed since it was read, or an id is taken. */
export const conflictCode = 'KV001'

/** Raises the conflict. Its message is for operators who read PostgreSQL's log. */
export const expectAllSql = `CREATE OR REPLACE FUNCTION korvana_expect_all(written bigint, wanted int) RETURNS void
  LANGUAGE plpgsql AS $$ BEGIN
    IF written <> wanted THEN
      RAISE EXCEPTION 'Korvana: otro cambio ha llegado antes. Es normal: se intenta de nuevo.'
        USING ERRCODE = '${conflictCode}';
    END IF;
  END $$`

/**
 * Collects writes for one atomic statement. It expects each document in the version that was read, so no locks are
 * needed until then (optimistic locking).
 */
export class Planned {
  private readonly documents = new Map<string, PlannedWrite>()
  private readonly others: Insertion[] = []
  /** Characters. */
  length = 0

  get isEmpty(): boolean {
    return !this.documents.size && !this.others.length
  }

  /** True once several statements are faster than one. */
  get isFull(): boolean {
    return this.documents.size >= 20 || this.length > 1024 * 1024
  }

  get(collection: ServerCollection, id: string): PlannedWrite | undefined {
    return this.documents.get(`${collection} ${id}`)
  }

  set(write: PlannedWrite): void {
    this.documents.set(`${write.change.collection} ${write.change.id}`, write)
    this.length += lengthOf(write)
  }

  add(insertion: Insertion): void {
    this.others.push(insertion)
    this.length += insertion.row.length
  }

  changes(): Change[] {
    return [...this.documents.values()].filter(({ text }) => text !== undefined).map(({ change }) => change)
  }

  /** Adds the writes of another transaction. False if one of the two relies on what the other changes. */
  join(other: Planned): boolean {
    for (const [key, write] of other.documents) {
      const own = this.documents.get(key)
      if (own && !(isUnchanged(own) && isUnchanged(write) && own.change.version === write.change.version)) return false
    }
    for (const write of other.documents.values()) this.set(write)
    for (const insertion of other.others) this.add(insertion)
    return true
  }

  /** Returns the statement. Rows with the same SQL become one part of it. */
  statement(shared: boolean): Statement {
    const all = [...[...this.documents.values()].map((write) => insertionOf(write, shared)), ...this.others]
    // Sorted, so that fewer different statements have to be prepared.
    const alike = [...new Set(all.map(({ sql }) => sql))].sort()
    const parts = alike.map((sql, place) => `part${place} AS (${sql.replace('$1', () => `$${place + 1}`)})`)
    const found = alike.map((_, place) => `(SELECT count(*) FROM part${place})`).join(' + ')
    const given = alike.map((sql) => `[${all.filter((each) => each.sql === sql).map(({ row }) => row).join()}]`)
    return {
      sql: `WITH ${parts.join(', ')} SELECT korvana_expect_all(${found}, $${alike.length + 1})`,
      values: [...given, all.length],
    }
  }
}

const isUnchanged = ({ text }: PlannedWrite) => text === undefined

export const lengthOf = ({ change, text }: PlannedWrite) =>
  (text === undefined ? 0 : text.length + (change.newHistory?.text?.length ?? 0))

/** The columns to write: the document alone, or also its changed history. */
const [oneColumn, bothColumns] = [['doc jsonb'], ['doc jsonb', 'history jsonb', 'history_key text']].map((columns) => {
  const names = columns.map((column) => column.split(' ')[0]!)
  return { names: names.join(), types: columns.join(), values: names.map((name) => `${name} = given.${name}`).join() }
}) as [Columns, Columns]

export function insertionOf({ change, text }: PlannedWrite, shared: boolean): Insertion {
  const { collection, id, version, previous, newHistory } = change
  const given = `"id":${JSON.stringify(id)}`
  const asRead = 'stored.id = given.id AND stored.version = given.version'
  if (text === undefined) {
    // The document is not written, but must still have the version that was read.
    const holding = `SELECT 1 FROM ${rowsOf('id text, version int')}, "${collection}" AS stored WHERE ${asRead}`
    return { sql: `${holding}${shared ? ' FOR SHARE OF stored' : ''}`, row: `{${given},"version":${version}}` }
  }
  const { names, types, values } = newHistory ? bothColumns : oneColumn
  const history = newHistory ? `,${historyJson(newHistory)}` : ''
  const content = `"doc":${text}${history}}`
  if (!previous) {
    const sql = `INSERT INTO "${collection}" (id, version, ${names}) SELECT id, 1, ${names}
      FROM ${rowsOf(`id text, ${types}`)} ON CONFLICT DO NOTHING RETURNING 1`
    return { sql, row: `{${given},${content}` }
  }
  const sql = `UPDATE "${collection}" AS stored SET ${values}, version = stored.version + 1
    FROM ${rowsOf(`id text, version int, ${types}`)} WHERE ${asRead} RETURNING 1`
  return { sql, row: `{${given},"version":${previous.version},${content}` }
}

/** Returns SQL for the rows in the parameter `$1`, which is JSON, as a table. */
export const rowsOf = (columns: string) => `jsonb_to_recordset($1::jsonb) AS given (${columns})`

export const insertSql = (collection: string) =>
  `INSERT INTO "${collection}" (id, version, doc) VALUES ($1, 1, $2) ON CONFLICT DO NOTHING RETURNING 1`
