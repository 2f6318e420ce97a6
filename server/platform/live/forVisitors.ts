import { visitor } from '@/both/platform/caller'
import type { Publication } from '../declare'
import type { Services } from '../services'
import { LiveQuery, type Query } from './liveQuery'

/** Returns what a publication gives visitors at this moment, in the same form as a subscription. */
export async function givenToVisitors(services: Services, { queries }: Publication, args: unknown[]) {
  async function read<T>(query: Query<T>): Promise<T[]> {
    const live = new LiveQuery(query, services.database, services.changes, { send() {}, drop() {}, settling() {} })
    try {
      return (await live.open()).map((text) => JSON.parse(text) as T)
    } finally {
      live.close()
    }
  }
  const given = await queries({ ...services, caller: visitor, follow: read, againNextHour() {} }, ...(args as never[]))
  return Promise.all(given.map(async (query) => [query.collection, await read(query)]))
}
