import type { Services } from './services'
import { transaction, type TransactionContext } from './transaction'

/** What an update changes in the data that earlier versions have stored. */
export interface Update {
  /** It is known by its name for ever: one that is called otherwise would be done again. */
  name: string
  /** Also where it has been done before: what is as it should be stays. */
  run(context: TransactionContext): Promise<unknown>
}

const claim = 'INSERT INTO updates (name) VALUES ($1) ON CONFLICT'
/** While one process after the other is restarted, those of the version before go on writing as they know it. */
const claimAgain = "DO UPDATE SET name = excluded.name WHERE updates.at > now() - interval '1 hour'"

/** Does what is still to be done, in its order, before anybody is served. Each is a transaction of one process. */
export async function update(services: Services, updates: readonly Update[]): Promise<void> {
  const { database, db } = services
  // Those of a later version, from which somebody has gone back: it will find what is written from now on.
  await database.query('DELETE FROM updates WHERE name <> ALL($1)', [updates.map(({ name }) => name)])
  let isTold = !await db.accounts.count({})
  for (const { name, run } of updates) {
    await transaction(services, async (context) => {
      await context.lock('start')
      const conflict = database.shared ? `(name) ${claimAgain}` : 'DO NOTHING'
      if (!(await context.database.query(`${claim} ${conflict} RETURNING 1`, [name])).length) return
      if (!isTold) console.log('Actualizando los datos guardados. Puede tardar unos minutos…')
      isTold = true
      await run(context)
    })
  }
}
