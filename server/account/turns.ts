import type { Priority } from '@/server/platform/semaphore'

/**
 * The addresses for which a password is being hashed, by priority. Hashes are slow on purpose, and many at once would
 * make everybody wait. So each address has only one among those of all others, and the rest come last.
 */
const served = new Set<string>()

export async function inTurn<R>(
  address: string, priority: Priority, hash: (priority: Priority) => Promise<R>,
): Promise<R> {
  const place = `${priority} ${address}`
  if (served.has(place)) return hash('last')
  served.add(place)
  return hash(priority).finally(() => served.delete(place))
}
