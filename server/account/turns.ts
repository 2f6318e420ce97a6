import type { Priority } from '@/server/platform/semaphore'

/**
 * Hashes are slow on purpose, so many at once would make everybody wait. One address has only one among those of all
 * others, and its rest come last.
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
