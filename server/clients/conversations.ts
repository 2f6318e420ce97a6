import { fullName } from '@/both/people'
import type { Client } from '@/collections/clients'
import { updateConversations } from '../people/conversations'
import type { Services } from '../services'

export const updateClientConversations = (services: Pick<Services, 'db'>, client: Client): Promise<void> =>
  updateConversations(services, client._id, {
    Name: fullName(client),
    Image: client.imgId,
    Archived: client.subscriptionData.archived,
  })
