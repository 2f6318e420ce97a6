import { expect, it, onTestFinished } from 'vitest'
import { indexes } from '@/server/declarations'
import { fillStudio } from '@/server/demo/studio'
import { copyRecords } from '@/server/platform/database/copy'
import type { Database } from '@/server/platform/database/engines/database'
import { openDatabase } from '@/server/platform/database/engines/open'
import { testStripe } from '../payments/stripe'
import { testServer } from '../support'

const url = process.env.TEST_DATABASE_URL

async function contentOf(database: Database): Promise<object> {
  const tables = await database.query<{ name: string }>(
    `SELECT relname AS name FROM pg_class WHERE relkind = 'r' AND relnamespace = 'public'::regnamespace ORDER BY 1`)
  const read = async ({ name }: { name: string }) =>
    [name, await database.query(`SELECT entry::text FROM "${name}" AS entry ORDER BY entry::text COLLATE "C"`)]
  return Object.fromEntries(await Promise.all(tables.map(read))) as object
}

it.runIf(url)('All data can be copied from the embedded database to a database server, if that is empty', async () => {
  const stripe = await testStripe('calm')
  const { services, close } = await testServer({ ...stripe.environment, DATABASE_URL: '' })
  onTestFinished(close)
  await fillStudio(services, stripe, 'entrenar')
  const odd = { name: 'a\\"\'{},\n\u2028😀', price: 0.1 + 0.2, large: 1e300, small: -5e-324 }
  await services.db.addons.insert(odd as never)
  const server = await openDatabase({ url, processName: 'korvana-moving' })
  onTestFinished(server.close)

  await copyRecords(services.database, server, indexes)
  const before = await contentOf(services.database)
  expect(await contentOf(server)).toEqual(before)
  await services.db.accounts.removeAll({})
  await expect(copyRecords(services.database, server, indexes)).rejects.toThrow('ya hay cuentas')
  expect(await contentOf(server)).toEqual(before)
})
