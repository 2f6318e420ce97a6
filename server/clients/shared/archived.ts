import type { Trainee } from '@/both/platform/caller'
import type { PublicationContext } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

/** True if the client is archived. The publication that calls this runs again when that changes. */
export async function followArchived({ clientId }: Trainee, follow: PublicationContext['follow']): Promise<boolean> {
  const own = query('clients', { _id: clientId }, ['subscriptionData.archived'])
  const [client] = await follow(own)
  return !!client?.subscriptionData?.archived
}
