import { randomBytes } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { Order } from '@/both/platform/order'
import { oneOf, type Path, type Picked, type Selector, valueAt } from '@/both/platform/selector'
import type { New, Stored } from '@/both/platform/store'
import type { Document } from '@/collections/types'
import { inGroups } from '../groups'
import { Change, type Changes } from './documents/changes'
import type { Elements, Fields } from './documents/fields'
import {
  grownIn, hasHistory, type History, type HistoryRow, historySql, type Parted, split, Unread, whole,
} from './documents/history'
import { insertionOf, insertSql, type PlannedWrite } from './documents/planned'
import { boundedText } from './documents/size'
import { orderSql, pickSql, splitClauses, SqlText, unpacked } from './documents/sql'
import type { ServerCollection, ServerDocuments } from './documents/types'
import type { Database, Row } from './engines/database'
import { expectNoTransaction } from './openTransaction'
import {
  type ChangedParts, changedParts, changePartsSql, type ManyRow, manySql, partsJson, unchanged, withParts,
} from './parts'
import { followOtherProcesses } from './processes/otherProcesses'
import { type Indexes, prepareSchema } from './schema'
import { isUniqueViolation, Session } from './session'

type Part<T, P extends string> = Picked<T, P | '_id'>

/** A collection on the server. Reads can name their fields, so that a name does not bring a large document with it. */
export interface ServerStored<T extends Document> extends Stored<T> {
  get<P extends Path<T>>(id: string, fields: readonly P[]): Promise<Part<T, P> | undefined>
  get(id: string): Promise<T | undefined>
  find<P extends Path<T>>(selector: Selector<T>, fields: readonly (P | Elements<P>)[]): Promise<Part<T, P>[]>
  find(selector: Selector<T>): Promise<T[]>
  findOne<P extends Path<T>>(selector: Selector<T>, fields: readonly P[]): Promise<Part<T, P> | undefined>
  findOne(selector: Selector<T>): Promise<T | undefined>
  /** Returns the first documents in the order of one field. */
  sorted<P extends Path<T>>(
    selector: Selector<T>, order: Order<T>, limit: number, fields: readonly P[],
  ): Promise<Part<T, P>[]>
  sorted(selector: Selector<T>, order: Order<T>, limit: number): Promise<T[]>
  /**
   * Returns at most `most` documents, in no particular order, for what one person may create without end. Fast only if
   * one index covers the whole selector.
   */
  some<P extends Path<T>>(selector: Selector<T>, most: number, fields: readonly P[]): Promise<Part<T, P>[]>
  count(selector: Selector<T>): Promise<number>
  /** Inserts many documents at once, and skips those whose id is taken. */
  insertMissing(documents: readonly T[]): Promise<void>
  /** `update` for all documents that match. Not for fields whose values are unique. */
  updateAll(selector: Selector<T>, change: (document: T) => void): Promise<void>
  /**
   * `update` for many documents. The returned ones contain only what `change` has read of their history (`history.ts`).
   * `mayOutgrow` lifts the size limit, for updates of Korvana itself.
   */
  updateEach(ids: readonly string[], change: (document: T) => void, mayOutgrow?: boolean): Promise<readonly T[]>
  /**
   * Splits ids into groups for one transaction each: at most `most`, and fewer if the documents are large. On the
   * embedded database, everybody else waits for each group.
   */
  inGroups(ids: readonly string[], most: number): Promise<string[][]>
  /** `remove` for all documents that match, in one statement. */
  removeAll(selector: Selector<T>): Promise<void>
}

export type ServerStore = { readonly [K in ServerCollection]: ServerStored<ServerDocuments[K]> }

/** The id, or a value that has to be unique, is taken by another document. */
export class Duplicate extends Error {}

const lengthOfId = 13
let chance = Buffer.alloc(0)

/** Returns a random id. The random bytes are generated in advance, since many take hardly longer than a few. */
export function newId(): string {
  if (!chance.length) chance = randomBytes(lengthOfId * 100)
  const own = chance.subarray(0, lengthOfId)
  chance = chance.subarray(lengthOfId)
  return own.toString('base64url').replace(/[-_]/g, 'x')
}

/** On the embedded database this is a deadlock: it would wait for the transaction that waits for it. */
const besideContext = 'another db than that of the context'

interface StoredRow<T> extends Row {
  doc: T
}

interface FoundRow<T> extends StoredRow<T> {
  id: string
}

interface TextRow extends Row {
  version: number
  text: string
}

interface OneRow extends TextRow, HistoryRow {
  id: string
}

interface HeldRow<T> extends StoredRow<T>, HistoryRow {
  version: number
}

/** A document before and after a change. */
interface Reworked<T> {
  version: number
  before: Parted<T>
  after: Parted<T>
  /** The changed fields, if there are any outside the history. */
  parts?: ChangedParts
}

/** A change to many documents. */
interface Rework<T> {
  change(document: T): void
  mayOutgrow?: boolean
  /** The results so far, by the ids of the documents. */
  reworked: Map<string, Reworked<T>>
}

type Reader = Pick<Database, 'query'>

/** Documents that are read at once. Full ones take some tenths of a second. */
const readTogether = 10
/** Limits for a statement, in documents and characters: a few large ones need as much memory as many small ones. */
const mostTogether = { documents: 50, length: 1024 * 1024 }
/** Bytes of stored documents that one transaction writes again, in some tenths of a second. */
const mostAnew = 1024 * 1024

class Collection<T extends Document> implements Stored<T> {
  private readonly table: string

  constructor(
    private readonly name: ServerCollection,
    private readonly unique: readonly string[],
    private readonly common: Database,
    private readonly changes: Changes,
    /** The unit of work to which this view belongs. Without one, each write is a transaction of its own. */
    private readonly session: () => Session | undefined = () => undefined,
  ) {
    this.table = `"${name}"`
  }

  within(session: () => Session | undefined): Collection<T> {
    return new Collection(this.name, this.unique, this.common, this.changes, session)
  }

  private get database(): Reader {
    const session = this.session()
    if (!session) expectNoTransaction(besideContext)
    return session ?? this.common
  }

  async get(id: string, fields?: Fields): Promise<T | undefined> {
    return fields ? (await this.select({ _id: id }, fields))[0] : this.readOne('id = $1', [id], id)
  }

  async find(selector: Selector<T>, fields?: Fields): Promise<T[]> {
    const { finding, sifting } = splitClauses(this.name, selector)
    const sql = new SqlText()
    const source = unpacked(this.name, sql.all(finding, true), grownIn(this.name, fields))
    const reading = `SELECT id, ${pickSql(sql, fields)} AS doc FROM ${source} WHERE ${sql.all(sifting)}`
    const found = await this.database.query<FoundRow<T>>(reading, sql.values)
    return found.sort((one, other) => (one.id < other.id ? -1 : 1)).map(({ doc }) => doc)
  }

  async findOne(selector: Selector<T>, fields?: Fields): Promise<T | undefined> {
    if (fields) return (await this.select(selector, fields, 1))[0]
    const sql = new SqlText()
    return this.readOne(`${sql.where(selector)} ORDER BY id COLLATE "C" LIMIT 1`, sql.values)
  }

  sorted(selector: Selector<T>, order: string, limit: number, fields?: Fields): Promise<T[]> {
    return this.select(selector, fields, limit, orderSql(order))
  }

  some(selector: Selector<T>, most: number, fields: Fields): Promise<T[]> {
    return this.select(selector, fields, most, '')
  }

  async count(selector: Selector<T>): Promise<number> {
    const sql = new SqlText()
    const [row] = await this.database.query<{ count: number }>(
      `SELECT count(*)::int AS count FROM ${this.table} WHERE ${sql.where(selector)}`,
      sql.values,
    )
    return row?.count ?? 0
  }

  async insert(document: New<T>): Promise<T> {
    const stored = ('_id' in document ? document : { _id: newId(), ...document }) as unknown as T
    const text = boundedText(this.name, { rest: stored })
    return this.write(async (session) => {
      if (session.recall(this.name, stored._id)) throw new Duplicate()
      // A copy is published, since the caller may go on changing the original.
      const change = new Change(this.name, stored._id, 1, JSON.parse(text) as T)
      // A random id is hardly ever taken, so the commit checks it. A unique value often is, so it is checked at once.
      if (session.isRepeatable() && !this.unique.length) await session.plan({ change, text })
      else {
        if (!(await session.execute(insertSql(this.name), [stored._id, text])).length) throw new Duplicate()
        session.addChange(change)
      }
      return stored
    })
  }

  /** Changes a document. Nobody else can change it between here and the commit, even if `change` changes nothing. */
  update(id: string, change: (document: T) => void): Promise<T | undefined> {
    return this.write(async (session) => {
      const recalled = session.recall(this.name, id)
      const present = recalled ?? (await this.holdOne(session, id))
      if (!present) return undefined
      try {
        return await this.changeOne(session, present, change, !!recalled)
      } catch (error) {
        if (!(error instanceof Unread)) throw error
        return this.changeOne(session, (await this.holdOne(session, id, true))!, change)
      }
    })
  }

  private async changeOne(
    session: Session, present: PlannedWrite, change: (document: T) => void, isRecalled = false,
  ): Promise<T> {
    const { document, history } = present.change
    const before = { rest: document as T, history }
    const changed = whole(this.name, { rest: structuredClone(before.rest), history })
    change(changed)
    changed._id = before.rest._id
    const mayPart = history ?? this.changes.histories.mayBegin
    const after = mayPart ? split(this.name, changed, before) : { rest: changed }
    const differs = (rest: T) => after.history !== history || !isDeepStrictEqual(rest, before.rest)
    const text = differs(after.rest) ? boundedText(this.name, after, before) : undefined
    const stored = text && JSON.parse(text) as T
    // Fields that JSON leaves out do not count as a change.
    if (stored && differs(stored)) await this.store(session, present, { ...after, rest: stored }, text)
    else if (isRecalled) await session.plan(present)
    return changed
  }

  private async store(
    session: Session, { change, text: planned }: PlannedWrite, { rest, history }: Parted<T>, text: string,
  ) {
    const { id, version, document, previous } = change
    if (history?.text) this.changes.histories.keep(id, history)
    const next = { change: new Change(this.name, id, version + 1, rest, change, history), text }
    if (this.unique.some((path) => valueAt(rest, path) !== valueAt(document as T, path))) {
      const { sql, row } = insertionOf(next, this.common.shared)
      await session.attempt(sql, [`[${row}]`]).catch(taken)
      session.addChange(next.change)
    } else if (planned === undefined) {
      await session.plan(next)
    } else {
      // Two changes of the same document become one write.
      await session.plan({ change: new Change(this.name, id, version, rest, previous, history), text })
    }
  }

  /** Reads and locks a document, with its history if that is known or `isWhole`. */
  private async holdOne(session: Session, id: string, isWhole = false): Promise<PlannedWrite | undefined> {
    const history = hasHistory(this.name) ? `, history_key${isWhole ? ', history::text AS history' : ''}` : ''
    const holding = `SELECT version, doc${history} FROM ${this.table} WHERE id = $1`
    const [row] = await session.execute<HeldRow<T>>(`${holding}${this.common.shared ? ' FOR UPDATE' : ''}`, [id])
    if (!row) return undefined
    return { change: new Change(this.name, id, row.version, row.doc, undefined, this.changes.histories.take(id, row)) }
  }

  insertMissing(documents: readonly T[]): Promise<void> {
    return this.write(async (session) => {
      const sql = `INSERT INTO ${this.table} (id, version, doc) SELECT given ->> '_id', 1, given
        FROM jsonb_array_elements($1::jsonb) AS given ON CONFLICT DO NOTHING RETURNING id`
      const texts = new Map<string, string>()
      let length = 0
      for (const [place, document] of documents.entries()) {
        const text = boundedText(this.name, { rest: document })
        texts.set(document._id, text)
        length += text.length
        const isFull = texts.size === mostTogether.documents || length > mostTogether.length
        if (!isFull && place < documents.length - 1) continue
        const rows = await session.execute<{ id: string }>(sql, [`[${[...texts.values()].join()}]`])
        for (const { id } of rows) session.addChange(new Change(this.name, id, 1, JSON.parse(texts.get(id)!) as T))
        texts.clear()
        length = 0
      }
    })
  }

  updateAll(selector: Selector<T>, change: (document: T) => void): Promise<void> {
    return this.write(async (session) => {
      const columns = `id, version, doc::text AS text${hasHistory(this.name) ? ', history_key' : ''}`
      const reworked = new Map<string, Reworked<T>>()
      await this.reworkRows(session, await this.hold<ManyRow>(session, columns, selector), { change, reworked })
      await this.storeAll(session, [...reworked.values()])
    })
  }

  async updateEach(
    ids: readonly string[], change: (document: T) => void, mayOutgrow = false,
  ): Promise<readonly T[]> {
    if (ids.length === 1 && !mayOutgrow) {
      return [await this.update(ids[0]!, change)].filter((changed) => changed !== undefined)
    }
    const reworked = new Map<string, Reworked<T>>()
    const rework = { change, mayOutgrow, reworked }
    await this.reworkAll(this.database, ids, rework)
    return this.write(async (session) => {
      const held = await this.hold<{ id: string; version: number }>(session, 'id, version', { _id: oneOf(ids) })
      const late = held.filter(({ id, version }) => reworked.get(id)?.version !== version)
      await this.reworkAll(session, late.map(({ id }) => id), rework)
      const changes = held.flatMap(({ id }) => reworked.get(id) ?? [])
      await this.storeAll(session, changes)
      return changes.map(({ after }) => whole(this.name, after))
    })
  }

  async inGroups(ids: readonly string[], most: number): Promise<string[][]> {
    if (ids.length < 2) return inGroups(ids)
    // Sizes as stored, for which no document has to be decompressed.
    const history = hasHistory(this.name) ? ' + coalesce(pg_column_size(history), 0)' : ''
    const weighing = `SELECT id, pg_column_size(doc)${history} AS size FROM ${this.table}
      WHERE id IN (SELECT jsonb_array_elements_text($1::jsonb))`
    const rows = await this.database.query<{ id: string; size: number }>(weighing, [JSON.stringify(ids)])
    const sizes = new Map(rows.map(({ id, size }) => [id, size]))
    const groups: string[][] = []
    let group: string[] = []
    let length = 0
    for (const id of ids) {
      length += sizes.get(id) ?? 0
      if (!group.length || group.length === most || length > mostAnew) {
        groups.push((group = []))
        length = sizes.get(id) ?? 0
      }
      group.push(id)
    }
    return groups
  }

  /** Reads documents, and locks them until the commit. */
  private hold<R extends Row>(session: Session, columns: string, selector: object): Promise<R[]> {
    const sql = new SqlText()
    const holding = `${this.table} WHERE ${sql.where(selector)}${this.common.shared ? ' ORDER BY id FOR UPDATE' : ''}`
    return session.execute<R>(`SELECT ${columns} FROM ${holding}`, sql.values)
  }

  /** Reads many documents and changes them. Histories are read only if the change needs them. */
  private async reworkAll(database: Reader, ids: readonly string[], rework: Rework<T>, isWhole = false): Promise<void> {
    // Between two groups, others get their turn.
    for (const group of inGroups(ids, readTogether)) {
      const rows = await database.query<ManyRow>(manySql(this.name, isWhole), [JSON.stringify(group)])
      await this.reworkRows(database, rows, rework)
    }
  }

  private async reworkRows(database: Reader, rows: ManyRow[], rework: Rework<T>): Promise<void> {
    const unread: string[] = []
    for (const row of rows) {
      const one = this.rework(row, rework)
      if (one) rework.reworked.set(row.id, one)
      else unread.push(row.id)
    }
    await this.reworkAll(database, unread, rework, true)
  }

  /** Returns the changed document, or `undefined` if the change needs a history that was not read. */
  private rework(row: ManyRow, { change, mayOutgrow }: Rework<T>): Reworked<T> | undefined {
    const { id, version, text } = row
    const history = this.changes.histories.take(id, row)
    // Parsing the text twice takes a fraction of the time of cloning the objects.
    const before = { rest: JSON.parse(text) as T, history }
    try {
      const changed = whole(this.name, { rest: JSON.parse(text) as T, history })
      change(changed)
      changed._id = id
      const after = history ? split(this.name, changed, before) : { rest: changed }
      if (!mayOutgrow) boundedText(this.name, after, before)
      const parts = changedParts(before.rest, after.rest)
      return { version, before, after: { ...after, rest: parts ? withParts(before.rest, parts) : before.rest }, parts }
    } catch (error) {
      if (error instanceof Unread && !history?.text) return undefined
      throw error
    }
  }

  private async storeAll(session: Session, changes: Reworked<T>[]): Promise<void> {
    const isChanged = ({ parts, before, after }: Reworked<T>) => parts || after.history !== before.history
    for (const group of inGroups(changes.filter(isChanged))) {
      const rows = group.map(({ before, after, parts = unchanged(before.rest) }) =>
        partsJson(parts, after.history === before.history ? undefined : after.history))
      await session.execute(changePartsSql(this.name), [`[${rows.join()}]`])
      for (const { version, before, after } of group) {
        const previous = new Change(this.name, after.rest._id, version, before.rest, undefined, before.history)
        session.addChange(new Change(this.name, after.rest._id, version + 1, after.rest, previous, after.history))
      }
    }
  }

  remove(id: string): Promise<void> {
    return this.delete({ _id: id })
  }

  removeAll(selector: Selector<T>): Promise<void> {
    return this.delete(selector)
  }

  private delete(selector: object): Promise<void> {
    return this.write(async (session) => {
      const sql = new SqlText()
      const deleting = `DELETE FROM ${this.table} WHERE ${sql.where(selector)} RETURNING id`
      const removed = await session.execute<{ id: string }>(deleting, sql.values)
      for (const { id } of removed) session.addChange(new Change(this.name, id, Infinity))
    })
  }

  private async readOne(where: string, values: unknown[], id = ''): Promise<T | undefined> {
    const known = this.changes.histories.get(id)
    const [columns, given] = this.historyAfter(values, known)
    const reading = `SELECT id, version, doc::text AS text${columns} FROM ${this.table} WHERE ${where}`
    const [row] = await this.database.query<OneRow>(reading, given)
    if (!row) return undefined
    const history = this.changes.histories.take(row.id, row, known)
    this.session()?.remember(this.name, row.id, { version: row.version, text: row.text, history })
    return whole(this.name, { rest: JSON.parse(row.text) as T, history })
  }

  /** Adds the columns of the history, whose text is left out if it is the known one, and their parameter. */
  private historyAfter(values: unknown[], known?: History): [columns: string, values: unknown[]] {
    if (!hasHistory(this.name)) return ['', values]
    return [historySql(`$${values.length + 1}`), [...values, known?.key ?? '']]
  }

  private async select(selector: object, fields?: Fields, limit?: number, order = 'id COLLATE "C"'): Promise<T[]> {
    const sql = new SqlText()
    const cut = `LIMIT ${limit === undefined ? 'ALL' : sql.value(limit)}`
    const chosen = `${sql.where(selector)} ${order && `ORDER BY ${order}`} ${cut}`
    const grown = grownIn(this.name, fields)
    const source = fields || grown.length
      ? unpacked(this.name, chosen, grown)
      : `${this.table} WHERE ${chosen}`
    const reading = `SELECT ${pickSql(sql, fields)} AS doc FROM ${source}`
    const rows = await this.database.query<StoredRow<T>>(reading, sql.values)
    return rows.map((row) => row.doc)
  }

  private async write<R>(work: (session: Session) => Promise<R>): Promise<R> {
    const given = this.session()
    if (given) return given.write(() => work(given))
    expectNoTransaction(besideContext)
    const own = new Session(this.common, this.changes)
    try {
      const result = await own.write(() => work(own))
      await own.commit()
      return result
    } catch (error) {
      await own.rollback()
      throw error
    }
  }
}

function taken(error: unknown): never {
  throw isUniqueViolation(error) ? new Duplicate() : error
}

/** Returns the store for one unit of work. Most work needs few collections, so each view is created on first use. */
export const storeWithin = (store: ServerStore, session: () => Session | undefined): ServerStore =>
  new Proxy(store, {
    get(_, name: ServerCollection) {
      const collection: unknown = store[name]
      return collection instanceof Collection ? collection.within(session) : collection
    },
  })

export async function openStore(
  database: Database,
  changes: Changes,
  processName: string,
  indexes: Indexes,
): Promise<ServerStore> {
  await prepareSchema(database, indexes)
  const names = Object.keys(indexes) as ServerCollection[]
  const collections = new Map(names.map((name) =>
    [name, new Collection<Document>(name, indexes[name].unique ?? [], database, changes)]))
  if (database.shared) await followOtherProcesses(database, changes, processName)
  return Object.fromEntries(collections) as unknown as ServerStore
}
