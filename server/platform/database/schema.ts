import { setTimeout as pause } from 'node:timers/promises'
import type { Path } from '@/both/platform/selector'
import { hasHistory } from './documents/history'
import { expectAllSql } from './documents/planned'
import {
  fieldSql, historyColumnsSql, indexed, nameColumnsSql, nameFunctionsSql, orderSql, textSql, wholeFunctionSql,
} from './documents/sql'
import type { ServerCollection, ServerDocuments } from './documents/types'
import type { Database } from './engines/database'
import { isLockTimeout } from './session'

interface Index<T> {
  fields?: Path<T>[]
  unique?: Path<T>[]
  lists?: Path<T>[]
  /** Fields that are selected together with a period of time. */
  dated?: [field: Path<T>, time: Path<T>][]
  /** Fields that are selected together, because each alone matches too many documents. */
  paired?: Path<T>[][]
  /** Fields whose queries need only the first or last documents in the order of another field. */
  ordered?: [field: Path<T>, order: Path<T>][]
}

/**
 * The indexes of each collection: for fields that selectors name (`fields`), for lists that they search (`lists`), and
 * for values that only one document may have (`unique`).
 */
export type Indexes = { [K in ServerCollection]: Index<ServerDocuments[K]> }

/**
 * Creates what is missing while other processes are at work. Each table has a transaction of its own, since locks on
 * several tables could end in a deadlock with a writer.
 */
export async function prepareSchema(database: Database, indexes: Indexes): Promise<void> {
  for (const [name, index] of Object.entries(indexes)) {
    for (const path of Object.values(index).flat(2)) indexed.add(`${name} ${path}`)
    for (const [, by] of index.ordered ?? []) indexed.add(`${name} by ${by}`)
  }
  const tables = Object.entries(indexes).map(([name, index]) => tableSql(name as ServerCollection, index))
  let isTold = false
  for (const part of [commonSql, ...tables]) {
    while (!await isPrepared(database, part)) {
      if (!isTold) console.log(occupied)
      isTold = true
      await pause(3000)
    }
  }
}

const occupied = 'Otro programa ocupa la base de datos: una copia de seguridad, o un psql sin terminar. '
  + 'Korvana espera a que termine.'

/** False if the table stays locked, for example by a backup. Waiting longer would block all who read it after us. */
async function isPrepared(database: Database, part: string): Promise<boolean> {
  // Processes that start together take turns. A vacuum gives way only to those who have waited for a second.
  const turn = 'SELECT pg_advisory_xact_lock(84279); SET LOCAL lock_timeout = 1500'
  try {
    await database.run(`${turn};\n${part}`)
    return true
  } catch (error) {
    if (isLockTimeout(error)) return false
    throw error
  }
}

/** Not `CREATE INDEX IF NOT EXISTS`, which would lock the table even if the index exists. */
const createSql = (kind: string, name: string, place: string) => `DO $do$ BEGIN
    IF to_regclass('"${name}"') IS NULL THEN
      CREATE ${kind} "${name}" ON ${place};
    END IF;
  END $do$`

/**
 * The common functions, and the tables for calls (`once.ts`), for the latest run of each job (`jobs.ts`) and for
 * updates of the data (`updates.ts`).
 */
const commonSql = [
  // Triggers of earlier versions notified other processes, which made all commits wait for each other.
  'DROP FUNCTION IF EXISTS korvana_changed CASCADE',
  expectAllSql,
  ...nameFunctionsSql,
  wholeFunctionSql,
  'CREATE TABLE IF NOT EXISTS calls (key text PRIMARY KEY, outcome text, at timestamptz NOT NULL DEFAULT now())',
  createSql('INDEX', 'calls at', 'calls (at)'),
  'CREATE TABLE IF NOT EXISTS jobs (name text PRIMARY KEY, due timestamptz NOT NULL)',
  'CREATE TABLE IF NOT EXISTS updates (name text PRIMARY KEY, at timestamptz NOT NULL DEFAULT now())',
].join(';\n')

function tableSql(name: ServerCollection, index: Indexes[ServerCollection]): string {
  const { fields = [], unique = [], lists = [], dated = [], paired = [], ordered = [] } = index
  const create = (path: string, kind: string, expression: string) =>
    createSql(kind, `${name} ${path}`, `"${name}" ${expression}`)
  return [
    `CREATE TABLE IF NOT EXISTS "${name}" (id text PRIMARY KEY, version integer NOT NULL, doc jsonb NOT NULL)`,
    nameColumnsSql(name),
    ...(hasHistory(name) ? [historyColumnsSql(name)] : []),
    ...fields.map((path) => create(path, 'INDEX', `((${fieldSql(path)}))`)),
    ...unique.map((path) => create(path, 'UNIQUE INDEX', `((${fieldSql(path)}))`)),
    ...lists.map((path) => create(path, 'INDEX', `USING gin ((${fieldSql(path)}))`)),
    ...dated.map(([path, time]) => create(`${path} ${time}`, 'INDEX', `((${fieldSql(path)}), (${textSql(time)}))`)),
    ...paired.map((paths) => create(paths.join(' and '), 'INDEX', `((${paths.map(fieldSql).join('), (')}))`)),
    ...ordered.map(([path, by]) => create(`${path} by ${by}`, 'INDEX', `((${fieldSql(path)}), ${orderSql(by)})`)),
  ].join(';\n')
}
