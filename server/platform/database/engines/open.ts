import type { Database, Where } from './database'
import { askedTogether } from './together'

/** Opens the database server at `url`, or the embedded database in `folder`. Without a folder it is only in memory. */
export async function openDatabase({ url, folder, dump, processName }: Where): Promise<Database> {
  if (url) return askedTogether(await (await import('./postgres')).openPostgres(url, processName))
  return (await import('./embedded')).openEmbedded({ folder, dump })
}
