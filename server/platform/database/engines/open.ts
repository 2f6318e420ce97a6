import type { Database, Where } from './database'
import { askedTogether } from './together'

/** Opens the database of `url`, or the embedded one in `folder`; without a folder it lives in memory only. */
export async function openDatabase({ url, folder, dump, processName }: Where): Promise<Database> {
  if (url) return askedTogether(await (await import('./postgres')).openPostgres(url, processName))
  return (await import('./embedded')).openEmbedded({ folder, dump })
}
