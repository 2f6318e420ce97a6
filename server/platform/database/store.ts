import { randomBytes } from 'node:crypto'
import type { Order } from '@/both/order'
import type { Path, Picked, Selector } from '@/both/selector'
import type { New, Stored } from '@/both/store'
import type { Document } from '@/collections/types'
import { Change, type Changes, type Fields } from './changes'
import type { Database, Row } from './database'
import type { ServerDocuments } from './documents'
import { type Indexes, type ServerCollection } from './schema'
import { fieldSql, nameColumnsSql, orderSql, pickSql, SqlText, textSql, unpacked } from './sql'

type Part<T, P extends string> = Picked<T, P | '_id'>

/** A read may name its fields, so that a large document is not fetched for the sake of a name. */
export interface ServerStored<T extends Document> extends Stored<T> {
  get<P extends Path<T>>(id: string, fields: readonly P[]): Promise<Part<T, P> | undefined>
  get(id: string): Promise<T | undefined>
  find<P extends Path<T>>(selector: Selector<T>, fields: readonly P[]): Promise<Part<T, P>[]>
  find(selector: Selector<T>): Promise<T[]>
  findOne<P extends Path<T>>(selector: Selector<T>, fields: readonly P[]): Promise<Part<T, P> | undefined>
  findOne(selector: Selector<T>): Promise<T | undefined>
  /** The first documents in the order of one field. */
  sorted<P extends Path<T>>(
    selector: Selector<T>, order: Order<T>, limit: number, fields: readonly P[],
  ): Promise<Part<T, P>[]>
  sorted(selector: Selector<T>, order: Order<T>, limit: number): Promise<T[]>
  count(selector: Selector<T>): Promise<number>
}

export type ServerStore = { readonly [K in ServerCollection]: ServerStored<ServerDocuments[K]> }

/** Another document already holds a value that only one may hold, or the same id. */
export class Taken extends Error {}

export const newId = () => randomBytes(13).toString('base64url').replace(/[-_]/g, 'x')

interface StoredRow<T> extends Row {
  version: number
  doc: T
}

class Collection<T extends Document> implements Stored<T> {
  private readonly turns = new Map<string, Promise<unknown>>()
  private readonly table: string

  constructor(
    private readonly name: ServerCollection,
    private readonly database: Database,
    private readonly changes: Changes,
  ) {
    this.table = `"${name}"`
  }

  async get(id: string, fields?: Fields): Promise<T | undefined> {
    return fields ? (await this.select({ _id: id }, fields))[0] : (await this.read(id))?.doc
  }

  find(selector: Selector<T>, fields?: Fields): Promise<T[]> {
    return this.select(selector, fields)
  }

  async findOne(selector: Selector<T>, fields?: Fields): Promise<T | undefined> {
    return (await this.select(selector, fields, 1))[0]
  }

  sorted(selector: Selector<T>, order: string, limit: number, fields?: Fields): Promise<T[]> {
    return this.select(selector, fields, limit, orderSql(order))
  }

  async count(selector: Selector<T>): Promise<number> {
    const sql = new SqlText()
    const [row] = await this.database.query<{ count: number }>(
      `SELECT count(*)::int AS count FROM ${this.table} WHERE ${sql.where(selector)}`,
      sql.values,
    )
    return row?.count ?? 0
  }

  insert(document: New<T>): Promise<T> {
    const stored = { _id: newId(), ...document } as unknown as T
    return this.inTurn(stored._id, async () => {
      const sql = `INSERT INTO ${this.table} (id, version, doc) VALUES ($1, 1, $2)`
      await this.write(sql, [stored._id, JSON.stringify(stored)])
      this.changes.publish(new Change(this.name, stored._id, 1, stored))
      return stored
    })
  }

  update(id: string, change: (document: T) => void): Promise<T | undefined> {
    return this.inTurn(id, () => this.changeNow(id, change))
  }

  remove(id: string): Promise<void> {
    return this.inTurn(id, async () => {
      await this.database.query(`DELETE FROM ${this.table} WHERE id = $1`, [id])
      this.changes.publish(new Change(this.name, id, Infinity))
    })
  }

  /** Tells of a change that another process has made. */
  tell(id: string): Promise<void> {
    return this.inTurn(id, async () => {
      const row = await this.read(id)
      this.changes.publish(new Change(this.name, id, row?.version ?? Infinity, row?.doc))
    })
  }

  /**
   * Changes of one document wait for each other, so that they are told in the order in which they were made; `version`
   * catches those of other processes.
   */
  private async inTurn<R>(id: string, work: () => Promise<R>): Promise<R> {
    const turn = (this.turns.get(id) ?? Promise.resolve()).then(work)
    const done = turn.catch(() => {})
    this.turns.set(id, done)
    try {
      return await turn
    } finally {
      if (this.turns.get(id) === done) this.turns.delete(id)
    }
  }

  private async changeNow(id: string, change: (document: T) => void): Promise<T | undefined> {
    for (;;) {
      const row = await this.read(id)
      if (!row) return undefined
      const changed = structuredClone(row.doc)
      change(changed)
      changed._id = id
      const written = await this.write(
        `UPDATE ${this.table} SET doc = $2, version = version + 1 WHERE id = $1 AND version = $3 RETURNING version`,
        [id, JSON.stringify(changed), row.version],
      )
      if (!written.length) continue
      const previous = new Change(this.name, id, row.version, row.doc)
      this.changes.publish(new Change(this.name, id, row.version + 1, changed, previous))
      return changed
    }
  }

  private async read(id: string): Promise<StoredRow<T> | undefined> {
    return (await this.database.query<StoredRow<T>>(`SELECT version, doc FROM ${this.table} WHERE id = $1`, [id]))[0]
  }

  private async select(selector: object, fields?: Fields, limit?: number, order = 'id COLLATE "C"'): Promise<T[]> {
    const sql = new SqlText()
    const chosen = `${sql.where(selector)} ORDER BY ${order} LIMIT ${limit === undefined ? 'ALL' : sql.value(limit)}`
    const source = fields ? unpacked(this.name, chosen) : `${this.table} WHERE ${chosen}`
    const rows = await this.database.query<StoredRow<T>>(`SELECT ${pickSql(fields)} AS doc FROM ${source}`, sql.values)
    return rows.map((row) => row.doc)
  }

  private async write(sql: string, values: unknown[]): Promise<Row[]> {
    try {
      return await this.database.query(sql, values)
    } catch (error) {
      const uniqueViolation = '23505'
      if ((error as { code?: string }).code === uniqueViolation) throw new Taken()
      throw error
    }
  }
}

export async function openStore(
  database: Database,
  changes: Changes,
  processName: string,
  indexes: Indexes,
): Promise<ServerStore> {
  await database.run(schemaSql(indexes, database.shared))
  const names = Object.keys(indexes) as ServerCollection[]
  const collections = new Map(names.map((name) => [name, new Collection<Document>(name, database, changes)]))
  if (database.shared) await hearOthers(database, changes, processName, collections)
  return Object.fromEntries(collections) as unknown as ServerStore
}

/** Changes made through other processes arrive as notices, and go the same way as our own. */
async function hearOthers(
  database: Database,
  changes: Changes,
  processName: string,
  collections: Map<ServerCollection, Collection<Document>>,
): Promise<void> {
  let turn = Promise.resolve()

  async function tell(payload: string): Promise<void> {
    if (!payload) return changes.reload()
    const [collection, id, origin] = JSON.parse(payload) as [ServerCollection, string, string]
    if (origin !== processName && changes.watched(collection)) await collections.get(collection)?.tell(id)
  }

  await database.listen('korvana', (payload) => {
    turn = turn.then(() => tell(payload)).catch((error: unknown) => {
      console.error('Aviso de otro proceso:', error)
      // What it told of is unknown.
      changes.reload()
    })
  })
}

function schemaSql(indexes: Indexes, shared: boolean): string {
  const statements = Object.entries(indexes).flatMap(([name, { fields = [], unique = [], lists = [], dated = [] }]) => {
    const index = (path: string, kind: string, expression: string) =>
      `CREATE ${kind} IF NOT EXISTS "${name} ${path}" ON "${name}" ${expression}`
    return [
      `CREATE TABLE IF NOT EXISTS "${name}" (id text PRIMARY KEY, version integer NOT NULL, doc jsonb NOT NULL)`,
      nameColumnsSql(name),
      ...fields.map((path) => index(path, 'INDEX', `((${fieldSql(path)}))`)),
      ...unique.map((path) => index(path, 'UNIQUE INDEX', `((${fieldSql(path)}))`)),
      ...lists.map((path) => index(path, 'INDEX', `USING gin ((${fieldSql(path)}))`)),
      ...dated.map(([path, time]) => index(`${path} ${time}`, 'INDEX', `((${fieldSql(path)}), (${textSql(time)}))`)),
      shared
      && `CREATE OR REPLACE TRIGGER changed AFTER INSERT OR UPDATE OR DELETE ON "${name}" `
      + 'FOR EACH ROW EXECUTE FUNCTION korvana_changed()',
    ]
  })
  // Servers that start together take turns.
  const before = shared && [
    'SELECT pg_advisory_xact_lock(84279)',
    `CREATE OR REPLACE FUNCTION korvana_changed() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
       PERFORM pg_notify('korvana',
         json_build_array(TG_TABLE_NAME, coalesce(NEW.id, OLD.id), current_setting('application_name'))::text);
       RETURN NULL;
     END $$`,
  ]
  return [...(before || []), ...statements].filter(Boolean).join(';\n')
}
