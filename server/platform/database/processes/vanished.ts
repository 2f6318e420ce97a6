import { randomUUID } from 'node:crypto'
import { report } from '../../report'
import type { Database } from '../engines/database'

const lookAgain = 2000
/** Checks in a row that must find no older version, since processes reconnect one by one after an outage. */
const looksUntilGone = 3

/** Names the process on the database. Versions that store other lists as history (`history.ts`) have another prefix. */
export const newProcessName = () => `${beginning}${randomUUID()}`
const beginning = 'korvana-3-'
/** There are no names if the address of the database sets one for all processes. */
const isAllNew = (names: string[]) => names.length > 0 && names.every(isNew)
const isNew = (name: string) => name.startsWith(beginning)

/** Looks for processes that have died before they could send all notices, and for those of the previous version. */
export async function watchForVanished(
  query: Database['query'], vanished: () => void, areAllNew: (isSo: boolean) => unknown,
) {
  let present: string[] = []
  const ended = new Set<string>()
  let looksWithoutFormer = looksUntilGone

  async function look(): Promise<void> {
    const rows = await query<{ name: string }>(`SELECT DISTINCT application_name AS name
      FROM pg_stat_activity WHERE datname = current_database() AND application_name LIKE 'korvana-%'`)
    const names = rows.map(({ name }) => name)
    const isMissed = present.some((name) => !ended.has(name) && !names.includes(name))
    present = names
    looksWithoutFormer = isAllNew(names) ? looksWithoutFormer + 1 : 0
    if (isMissed) vanished()
    await areAllNew(looksWithoutFormer >= looksUntilGone)
  }

  await look()
  if (!present.every(isNew)) {
    // Processes of another version may still store histories that this one would not find. They stop once they see it.
    await new Promise((seen) => void setTimeout(seen, 2 * lookAgain))
    await look()
  }
  const clock = setInterval(() => void look().catch((error: unknown) => report('Otros procesos', error)), lookAgain)
  clock.unref()
  return { ended: (name: string) => void ended.add(name), close: () => clearInterval(clock) }
}
