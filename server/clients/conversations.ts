import { fullName } from '@/both/people'
import type { Client } from '@/collections/clients'
import type { Services } from '../services'

/** The chat lists partners by what their conversations say of them. */
export async function updateConversations({ db }: Pick<Services, 'db'>, client: Client): Promise<void> {
  for (const { _id } of await db.conversations.find({ clientId: client._id })) {
    await db.conversations.update(_id, (conversation) => {
      Object.assign(conversation, {
        clientName: fullName(client),
        clientImage: client.imgId,
        clientArchived: client.subscriptionData.archived,
      })
    })
  }
}
