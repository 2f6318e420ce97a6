import { SettingsError } from '../settings'
import type { Database, HeldConnection } from './engines/database'
import { type Indexes, prepareSchema } from './schema'

/** Records that are in memory at once. The longest have some megabytes. */
const atOnce = 10

/** Copies all records as they are. If that fails half-way, `to` is as it was before. `from` is only read. */
export async function copyRecords(from: Database, to: Database, indexes: Indexes): Promise<number> {
  // Either may be of an earlier version, whose updates are done by the next start.
  for (const database of [from, to]) await prepareSchema(database, indexes)
  const [source, target] = [await from.hold(), await to.hold()]
  let isDone = false
  try {
    for (const each of [source, target]) await each.query('BEGIN')
    if ((await target.query('SELECT FROM accounts LIMIT 1')).length) {
      throw new SettingsError('DATABASE_URL: en esa base de datos ya hay cuentas. Crea una nueva con createdb')
    }
    let copied = 0
    for (const table of [...Object.keys(indexes), 'calls', 'jobs', 'updates']) {
      copied += await copyTable(source, target, table)
    }
    await target.query('COMMIT')
    isDone = true
    return copied
  } finally {
    target.release(!isDone)
    await source.query('ROLLBACK')
    source.release()
  }
}

async function copyTable(source: HeldConnection, target: HeldConnection, table: string): Promise<number> {
  const columnsOf = `SELECT string_agg(quote_ident(attname), ', ') AS names FROM pg_attribute
    WHERE attrelid = to_regclass($1) AND attnum > 0 AND attgenerated = '' AND NOT attisdropped`
  const [columns] = await target.query<{ names: string }>(columnsOf, [`"${table}"`])
  const names = columns!.names
  // A first start has put things there too, such as foods.
  await target.query(`TRUNCATE "${table}"`)
  await source.query(`DECLARE records CURSOR FOR SELECT row_to_json(record)::text AS text
    FROM (SELECT ${names} FROM "${table}") AS record`)
  const insert = `INSERT INTO "${table}" (${names}) SELECT ${names} FROM json_populate_recordset(NULL::"${table}", $1)`
  for (;;) {
    const records = await source.query<{ text: string }>(`FETCH ${atOnce} FROM records`)
    if (!records.length) break
    await target.query(insert, [`[${records.map(({ text }) => text).join()}]`])
  }
  await source.query('CLOSE records')
  const countIn = async ({ query }: HeldConnection) =>
    (await query<{ count: number }>(`SELECT count(*)::int AS count FROM "${table}"`))[0]!.count
  const [there, here] = [await countIn(source), await countIn(target)]
  if (there !== here) throw new Error(`${table}: ${here} of ${there} records`)
  return here
}
