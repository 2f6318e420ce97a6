import type { Turn } from '@/server/platform/semaphore'

/**
 * Hashes are slow on purpose, so many at once would make everybody wait. One address has only one among those of all
 * others, and its rest come last.
 */
const served = new Set<string>()

export async function inTurn<R>(address: string, turn: Turn, hash: (turn: Turn) => Promise<R>): Promise<R> {
  const place = `${turn} ${address}`
  if (served.has(place)) return hash('last')
  served.add(place)
  return hash(turn).finally(() => served.delete(place))
}
