import { fixture, type MethodSamples, type PublicationSamples } from '../rights/sample'
import { longAgo } from '../team'

const duration = '00:05'

const voiceNote = fixture(async ({ insert, me, client }) => {
  const id = await insert('VoiceNotes', { meta: { from: me.id, to: client.id, duration, createdAt: longAgo } })
  return { type: 'audio', id, duration } as const
})

const conversation = fixture(({ insert, trainer, client, secret }) =>
  insert('conversations', { clientId: client.id, professionalId: trainer.id, lastMessageText: secret, active: true }))

export const methods: MethodSamples = {
  addMessage: [
    { by: 'trainer', args: async (own) => [await voiceNote(own), own.client.id, 'clients'] },
    { by: 'owner', args: ({ collaborator }) => ['Hola', collaborator.id, 'team'] },
    { by: 'collaborator', args: ({ owner }) => ['Hola', owner.id, 'team'] },
    { by: 'client', args: ({ trainer }) => ['Hola', trainer.id] },
  ],
}

export const publications: PublicationSamples = {
  conversationWithClient: { by: 'trainer', given: conversation, args: ({ client }) => [client.id] },
}
