import type { Trainee } from '@/both/caller'
import type { Client } from '@/collections/clients'
import type { PublicationContext } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

/** Whether the client is archived. The publication that asks is answered anew when that changes. */
export async function followArchived({ clientId }: Trainee, follow: PublicationContext['follow']): Promise<boolean> {
  const own = query('clients', { _id: clientId }, ['subscriptionData.archived'])
  const [client] = await follow<Partial<Pick<Client, 'subscriptionData'>>>(own)
  return !!client?.subscriptionData?.archived
}
