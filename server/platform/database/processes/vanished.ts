import { randomUUID } from 'node:crypto'
import { report } from '../../report'
import type { Database } from '../engines/database'

const lookAgain = 2000
/** After an outage of the database, processes come back one by one. So many looks in a row must miss one. */
const looksUntilGone = 3

/** Of a process that lays the same things apart (`history.ts`). Those of the versions before have another. */
export const newProcessName = () => `${beginning}${randomUUID()}`
const beginning = 'korvana-3-'
/** None is seen where the address of the database gives all processes another name. */
const isAllNew = (names: string[]) => names.length > 0 && names.every(isNew)
const isNew = (name: string) => name.startsWith(beginning)

/**
 * A process that dies may have committed something that it has not told. Looks for those that have gone without having
 * said that they told everything, and whether there are any of the version before.
 */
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
    // Until they have seen this one, those of another version lay things apart that it would not find, and so lose.
    await new Promise((seen) => void setTimeout(seen, 2 * lookAgain))
    await look()
  }
  const clock = setInterval(() => void look().catch((error: unknown) => report('Otros procesos', error)), lookAgain)
  clock.unref()
  return { ended: (name: string) => void ended.add(name), close: () => clearInterval(clock) }
}
