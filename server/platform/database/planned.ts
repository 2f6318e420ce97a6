import type { Change } from './changes'
import type { ServerCollection } from './schema'

interface Statement {
  sql: string
  values: unknown[]
}

/** A document that is going to be written, and its text, which is missing where it stays as it was read. */
export interface PlannedWrite {
  change: Change
  text?: string
}

/** Somebody else was quicker: a document is no longer what the work has read, or an id is taken. */
export const outrunCode = 'KV001'

export const expectAllSql = `CREATE OR REPLACE FUNCTION korvana_expect_all(written bigint, wanted int) RETURNS void
  LANGUAGE plpgsql AS $$ BEGIN
    IF written <> wanted THEN RAISE EXCEPTION 'Outrun' USING ERRCODE = '${outrunCode}'; END IF;
  END $$`

/**
 * Writes that go as one statement, and take effect together or not at all. Each expects to find its document as it was
 * read, so that nothing needs to be held meanwhile.
 */
export class Planned {
  private readonly documents = new Map<string, PlannedWrite>()
  private readonly others: Statement[] = []
  private length = 0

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
    this.length += write.text?.length ?? 0
  }

  /** A statement that gives a row if it takes effect. */
  add(sql: string, values: unknown[]): void {
    this.others.push({ sql, values })
  }

  changes(): Change[] {
    return [...this.documents.values()].filter(({ text }) => text !== undefined).map(({ change }) => change)
  }

  statement(shared: boolean): Statement {
    const all = [...[...this.documents.values()].map((write) => statementOf(write, shared)), ...this.others]
    const values: unknown[] = []
    const parts = all.map((part, place) => {
      const sql = part.sql.replace(/\$(\d+)/g, (_, number: string) => `$${Number(number) + values.length}`)
      values.push(...part.values)
      return `part${place} AS (${sql})`
    })
    const found = all.map((_, place) => `(SELECT count(*) FROM part${place})`).join(' + ')
    return { sql: `WITH ${parts.join(', ')} SELECT korvana_expect_all(${found}, ${all.length})`, values }
  }
}

function statementOf({ change, text }: PlannedWrite, shared: boolean): Statement {
  const { collection, id, version, previous } = change
  const asRead = `"${collection}" WHERE id = $1 AND version = $2`
  // A document that stays as it is must still be so when the others are written.
  const holding = `SELECT 1 FROM ${asRead}${shared ? ' FOR SHARE' : ''}`
  if (text === undefined) return { sql: holding, values: [id, version] }
  if (!previous) return { sql: insertSql(collection), values: [id, text] }
  const sql = `UPDATE "${collection}" SET doc = $3, version = version + 1 WHERE id = $1 AND version = $2 RETURNING 1`
  return { sql, values: [id, previous.version, text] }
}

export const insertSql = (collection: string) =>
  `INSERT INTO "${collection}" (id, version, doc) VALUES ($1, 1, $2) ON CONFLICT DO NOTHING RETURNING 1`
