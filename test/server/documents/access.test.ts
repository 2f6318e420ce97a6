import { expect, it } from 'vitest'
import { longAgo, refused, testTeam } from '../team'

const { db, owner, stranger, newClient } = await testTeam()

it('A client can read a document as long as he has access to it', async () => {
  const client = await newClient('Lola', [], {}, stranger)
  const entry = async (name: string, visibleAllClients: boolean, team: string) => {
    const meta = { createdAt: longAgo, team, name, description: '', visibleAllClients }
    const file = await db.Documents.insert({ name, size: 1, type: 'text/plain', meta })
    return db.filesForClients.insert({
      name, description: '', visibleAllClients, docId: file._id, ownerName: '', team, public: false, removed: false,
      createdAt: longAgo, updatedAt: longAgo,
    })
  }
  await entry('Todos', true, stranger.id)
  const [hers, foreign] = [await entry('Suyo', false, stranger.id), await entry('Ajeno', false, owner.id)]
  await client.subscribe('allFilesForClient', client.accountId)
  await client.subscribe('docsForClient', client.accountId)
  const read = () => (['filesForClients', 'Documents'] as const)
    .map((name) => client.cache.collection(name).find().map((file) => file.name).sort())
  expect(read()).toEqual([['Todos'], ['Todos']])
  await expect(stranger.call('newAccessToDocument', foreign._id, client.id))
    .rejects.toMatchObject(refused('ya no existe'))
  await stranger.call('newAccessToDocument', hers._id, client.id)
  await expect.poll(read).toEqual([['Suyo', 'Todos'], ['Suyo', 'Todos']])
  await stranger.call('removeAccessToDocument', hers._id, client.id)
  await expect.poll(read).toEqual([['Todos'], ['Todos']])
})
