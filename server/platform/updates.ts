import type { Document } from '@/collections/types'
import type { ServerStored } from './database/store'
import { inGroups } from './groups'
import type { Services } from './services'
import { transaction, type TransactionContext } from './transaction'

/** A migration of data that earlier versions have stored. */
export interface Update {
  /** Identifies the update for ever. With another name it would run again. */
  name: string
  /** Also runs on data that were updated before, wholly or in part. It has to leave those as they are. */
  run(context: TransactionContext): Promise<unknown>
}

/** Documents that one transaction may always write, however large they are. */
const atOnce = 4

export async function changeAll<T extends Document>(
  { commit }: TransactionContext, collection: ServerStored<T>, change: (document: T) => void,
): Promise<void> {
  const ids = (await collection.find({}, [])).map(({ _id }) => _id)
  for (const some of inGroups(ids, atOnce)) {
    await collection.updateEach(some, change, true)
    await commit()
  }
}

/** Within an hour, updates run again at each start: while processes restart one by one, older ones write old data. */
const longAgo = "at < now() - interval '1 hour'"

/** Runs all pending updates in their order, before the server answers anybody. */
export async function update(services: Services, updates: readonly Update[]): Promise<void> {
  const { database, db } = services
  // Updates of a later version, from which the operator has returned. It has to repeat them for what is written now.
  const later = 'FROM updates WHERE name <> ALL($1)'
  const names = [updates.map(({ name }) => name)]
  // Only if there are any, since deleting moves all histories back into their documents (`database/documents/sql.ts`).
  if ((await database.query(`SELECT ${later}`, names)).length) await database.query(`DELETE ${later}`, names)
  let isTold = !await db.accounts.count({})
  for (const { name, run } of updates) {
    await transaction(services, async (context) => {
      await context.lock('start')
      const done = `SELECT FROM updates WHERE name = $1 AND ${database.shared ? longAgo : 'true'}`
      if ((await context.database.query(done, [name])).length) return
      // Within the hour, the update is repeated without a message.
      const isNew = !(await context.database.query('SELECT FROM updates WHERE name = $1', [name])).length
      if (isNew && !isTold) console.log('Actualizando los datos guardados. Puede tardar unos minutos…')
      isTold ||= isNew
      await run(context)
      await context.database.query('INSERT INTO updates (name) VALUES ($1) ON CONFLICT DO NOTHING', [name])
    })
  }
}
