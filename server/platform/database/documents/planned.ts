import type { Change } from './changes'
import { historyJson } from './history'
import type { ServerCollection } from './types'

interface Statement {
  sql: string
  values: unknown[]
}

/** A statement that is given a list of rows as JSON, and gives a row for each that takes effect; and one of them. */
export interface Insertion {
  sql: string
  row: string
}

/** A document that is going to be written, and its text, which is missing where it stays as it was read. */
export interface PlannedWrite {
  change: Change
  text?: string
}

interface Columns {
  names: string
  types: string
  values: string
}

/** Somebody else was quicker: a document is no longer what the work has read, or an id is taken. */
export const conflictCode = 'KV001'

/** PostgreSQL's log shows the message to whoever watches it. */
export const expectAllSql = `CREATE OR REPLACE FUNCTION korvana_expect_all(written bigint, wanted int) RETURNS void
  LANGUAGE plpgsql AS $$ BEGIN
    IF written <> wanted THEN
      RAISE EXCEPTION 'Korvana: otro cambio ha llegado antes. Es normal: se intenta de nuevo.'
        USING ERRCODE = '${conflictCode}';
    END IF;
  END $$`

/**
 * Writes that go as one statement, and take effect together or not at all. Each expects to find its document as it was
 * read, so that nothing needs to be held meanwhile: an optimistic lock.
 */
export class Planned {
  private readonly documents = new Map<string, PlannedWrite>()
  private readonly others: Insertion[] = []
  /** In characters. */
  length = 0

  get isEmpty(): boolean {
    return !this.documents.size && !this.others.length
  }

  /** A large statement would take longer than several. */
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

  /** Takes in the writes of other work, unless one of the two relies on what the other changes. */
  join(other: Planned): boolean {
    for (const [key, write] of other.documents) {
      const own = this.documents.get(key)
      if (own && !(isHeld(own) && isHeld(write) && own.change.version === write.change.version)) return false
    }
    for (const write of other.documents.values()) this.set(write)
    for (const insertion of other.others) this.add(insertion)
    return true
  }

  /** What is alike goes in one part, however much it is. */
  statement(shared: boolean): Statement {
    const all = [...[...this.documents.values()].map((write) => insertionOf(write, shared)), ...this.others]
    // In one order, so that few different statements have to be prepared.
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

const isHeld = ({ text }: PlannedWrite) => text === undefined

export const lengthOf = ({ change, text }: PlannedWrite) =>
  (text === undefined ? 0 : text.length + (change.newHistory?.text?.length ?? 0))

/** What is written of a document: it alone, or with a history that has changed. */
const [oneColumn, bothColumns] = [['doc jsonb'], ['doc jsonb', 'history jsonb', 'history_key text']].map((columns) => {
  const names = columns.map((column) => column.split(' ')[0]!)
  return { names: names.join(), types: columns.join(), values: names.map((name) => `${name} = given.${name}`).join() }
}) as [Columns, Columns]

export function insertionOf({ change, text }: PlannedWrite, shared: boolean): Insertion {
  const { collection, id, version, previous, newHistory } = change
  const given = `"id":${JSON.stringify(id)}`
  const asRead = 'stored.id = given.id AND stored.version = given.version'
  if (text === undefined) {
    // A document that stays as it is must still be so when the others are written.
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

/** The rows that a statement is given as JSON, as a table. */
export const rowsOf = (columns: string) => `jsonb_to_recordset($1::jsonb) AS given (${columns})`

export const insertSql = (collection: string) =>
  `INSERT INTO "${collection}" (id, version, doc) VALUES ($1, 1, $2) ON CONFLICT DO NOTHING RETURNING 1`
