import { newMessage } from '@/both/chat/records'
import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'
import { longAgo } from '../team'

const duration = '00:05'

const voiceNote = fixture(async ({ insert, me, client }) => {
  const id = await insert('VoiceNotes', { meta: { from: me.id, to: client.id, duration, createdAt: longAgo } })
  return { type: 'audio', id, duration } as const
})

const summary = fixture(({ insert, trainer, client, secret }) =>
  insert('conversations', {
    clientId: client.id, professionalId: trainer.id, professionalRead: false, lastMessageText: secret, active: true,
  }))

const message = fixture(({ insert, trainer, client, secret }) =>
  insert('messages', newMessage(secret, trainer.id, client.id, longAgo)))

const received = ({ insert, trainer, client, secret }: Own) =>
  insert('messages', newMessage(secret, client.id, trainer.id, longAgo))

const ignores = 'the conversation is found by its partners, and with a stranger the caller has none'

export const methods: MethodSamples = {
  addMessage: [
    { by: 'trainer', args: async (own) => [await voiceNote(own), own.client.id, 'clients'] },
    { by: 'owner', args: ({ collaborator }) => ['Hola', collaborator.id, 'team'] },
    { by: 'collaborator', args: ({ owner }) => ['Hola', owner.id, 'team'] },
    { by: 'client', args: ({ trainer }) => ['Hola', trainer.id] },
  ],
  removeMessage: {
    by: 'trainer', args: async (own) => [await message(own), await summary(own)],
    never: async (own) => [await received(own), await summary(own)],
    ignores: 'The conversation is that of the message',
  },
  readMessage: [
    { by: 'trainer', given: message, args: async (own) => [own.client.id, own.me.id, await summary(own)], ignores },
    { by: 'client', given: message, args: async (own) => [own.trainer.id, own.me.id, await summary(own)], ignores },
  ],
  markUnreadMessage: { by: 'trainer', args: async (own) => [own.me.id, own.client.id, await summary(own)], ignores },
  addMessageToMultipleClients: { by: 'trainer', args: ({ client }) => ['Hola', 'clients', [{ _id: client.id }]] },
}

export const publications: PublicationSamples = {
  allConversationsClients: [
    { by: 'trainer', given: summary, args: () => ['assigned'] },
    { by: 'trainer', given: summary, args: () => ['all'] },
    { by: 'client', given: summary },
  ],
  allConversationsTeam: {
    by: 'trainer',
    given: ({ insert, owner, collaborator, secret }) =>
      insert('conversations', { managerId: owner.id, collaboratorId: collaborator.id, lastMessageText: secret }),
  },
  conversationWithClient: { by: 'trainer', given: summary, args: ({ client }) => [client.id] },
  allMessagesOfId: [
    { by: 'trainer', given: message, args: ({ client }) => [client.id, 100] },
    { by: 'client', given: message, args: ({ trainer }) => [trainer.id, 100] },
  ],
  allVoiceNotes: [
    { by: 'member', given: voiceNote },
    { by: 'trainer', given: voiceNote, args: ({ client }) => [client.id] },
  ],
}
