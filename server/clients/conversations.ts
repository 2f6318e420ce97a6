import { storedName } from '@/both/people'
import type { Client } from '@/collections/clients'
import { updateConversations } from '@/server/chat/shared/conversations'
import type { Services } from '@/server/platform/services'

export const updateClientConversations = (services: Pick<Services, 'db'>, client: Client): Promise<void> =>
  updateConversations(services, client._id, {
    Name: storedName(client),
    Image: client.imgId,
    Archived: client.subscriptionData.archived,
  })
