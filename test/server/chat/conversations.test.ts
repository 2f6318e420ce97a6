import { expect, it } from 'vitest'
import { longAgo, testTeam } from '../team'

const { db, owner, collaborator, client } = await testTeam()

it('gives a trainer his own conversation with a client alone', async () => {
  const names = { clientName: 'Marta', professionalName: 'Laura', lastMessageText: 'SECRETO' }
  const summary = { clientId: client.id, active: true, lastMessageDate: longAgo, updatedAt: longAgo, ...names }
  const [own] = await Promise.all(
    [owner, collaborator].map(({ id }) => db.conversations.insert({ ...summary, professionalId: id })),
  )
  await owner.subscribe('conversationWithClient', client.id)
  expect(owner.cache.collection('conversations').find()).toEqual([{ _id: own!._id, clientId: client.id, active: true }])
})
