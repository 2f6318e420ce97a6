import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'
import { longAgo } from '../team'

const described = { name: 'Guía', description: '', visibleAllClients: true }

const entry = fixture(async ({ insert, authored, secret, owner }) => {
  const docId = await insert('Documents', { name: secret, meta: { ...described, team: owner.id, createdAt: longAgo } })
  return insert('filesForClients', { ...authored, visibleAllClients: false, docId })
})

/** Gives this client access to a document that is not for all clients. */
async function granted(own: Own): Promise<void> {
  const documents = [await entry(own)]
  await own.db.clients.update(own.client.id, (client) => void (client.documents = documents))
}

const upload = fixture(({ insert, secret, owner, trainer }) => {
  const meta = { ...described, team: owner.id, professionalId: trainer.id, createdAt: longAgo }
  return insert('Documents', { name: secret, meta })
})

export const methods: MethodSamples = {
  addDocument: { by: 'trainer', args: async (own) => [{ ...described, docId: await upload(own) }, false] },
  updateDoc: { by: 'trainer', args: async (own) => [described, await entry(own)] },
  removeDoc: { by: 'trainer', args: async (own) => [await entry(own)] },
  newAccessToDocument: { by: 'trainer', args: async ({ team, client }) => [await entry(team), client.id] },
  removeAccessToDocument: {
    by: 'trainer',
    args: async ({ team, client }) => [await entry(team), client.id],
    ignores: 'Searches only this client\'s',
  },
}

export const publications: PublicationSamples = {
  allFilesForTrainer: { by: 'trainer', given: ({ team }) => entry(team) },
  docsForTrainer: { by: 'trainer', given: ({ team }) => entry(team) },
  allFilesForClient: { by: 'client', given: granted, args: ({ me }) => [me.accountId] },
  docsForClient: { by: 'client', given: granted, args: ({ me }) => [me.accountId] },
}
