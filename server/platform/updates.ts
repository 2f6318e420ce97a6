import type { Services } from './services'
import { transaction, type TransactionContext } from './transaction'

/** What an update changes in the data that earlier versions have stored. */
export interface Update {
  /** It is known by its name for ever: one that is called otherwise would be done again. */
  name: string
  run(context: TransactionContext): Promise<unknown>
}

/** Does what is still to be done, in its order, before anybody is served. Each is a transaction of one process. */
export async function update(services: Services, updates: readonly Update[]): Promise<void> {
  let isTold = !await services.db.accounts.count({})
  for (const { name, run } of updates) {
    await transaction(services, async (context) => {
      await context.lock('start')
      const claim = 'INSERT INTO updates (name) VALUES ($1) ON CONFLICT DO NOTHING RETURNING 1'
      if (!(await context.database.query(claim, [name])).length) return
      if (!isTold) console.log('Actualizando los datos guardados. Puede tardar unos minutos…')
      isTold = true
      await run(context)
    })
  }
}
