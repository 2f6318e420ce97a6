import type { Document } from '@/collections/types'
import type { ServerStored } from './database/store'
import { inGroups } from './groups'
import type { Services } from './services'
import { transaction, type TransactionContext } from './transaction'

/** What an update changes in the data that earlier versions have stored. */
export interface Update {
  /** It is known by its name for ever: one that is called otherwise would be done again. */
  name: string
  /** Also where it has been done before, whole or in part: what is as it should be stays. */
  run(context: TransactionContext): Promise<unknown>
}

/** As many as a transaction may write, however large they are. */
const atOnce = 4

/** Changes all documents of a collection. */
export async function changeAll<T extends Document>(
  { commit }: TransactionContext, collection: ServerStored<T>, change: (document: T) => void,
): Promise<void> {
  const ids = (await collection.find({}, [])).map(({ _id }) => _id)
  for (const some of inGroups(ids, atOnce)) {
    await collection.updateEach(some, change, true)
    await commit()
  }
}

/** While one process after the other is restarted, those of the version before go on writing as they know it. */
const longAgo = "at < now() - interval '1 hour'"

/** Does what is still to be done, in its order, before anybody is served. */
export async function update(services: Services, updates: readonly Update[]): Promise<void> {
  const { database, db } = services
  // Those of a later version, from which somebody has gone back: it will find what is written from now on.
  const later = 'FROM updates WHERE name <> ALL($1)'
  const names = [updates.map(({ name }) => name)]
  // To delete puts all records together (`database/documents/sql.ts`), so that is left where there is nothing.
  if ((await database.query(`SELECT ${later}`, names)).length) await database.query(`DELETE ${later}`, names)
  let isTold = !await db.accounts.count({})
  for (const { name, run } of updates) {
    await transaction(services, async (context) => {
      await context.lock('start')
      const done = `SELECT FROM updates WHERE name = $1 AND ${database.shared ? longAgo : 'true'}`
      if ((await context.database.query(done, [name])).length) return
      // Within the hour it is only looked at once more.
      const isNew = !(await context.database.query('SELECT FROM updates WHERE name = $1', [name])).length
      if (isNew && !isTold) console.log('Actualizando los datos guardados. Puede tardar unos minutos…')
      isTold ||= isNew
      await run(context)
      await context.database.query('INSERT INTO updates (name) VALUES ($1) ON CONFLICT DO NOTHING', [name])
    })
  }
}
