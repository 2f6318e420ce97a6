import { expect, it } from 'vitest'
import { testTeam } from '../team'

const { db, owner, collaborator, stranger, client } = await testTeam({ client: { tags: ['Running', 'Online'] } })

const add = (name: string, visibility: -1 | string[], by = owner) =>
  by.call('addVideoSessionPrivate', { name, url: '', description: '', tags: [], visibility })
const watchable = () => client.cache.collection('videoSessions').find().map(({ name }) => name).sort()

it('A client can watch the classes of his team that are for everybody, or for one of his current tags', async () => {
  await add('Todos', -1, collaborator)
  await add('Corredores', ['Fuerza', 'Running'])
  await add('Fuertes', ['Fuerza'])
  await add('Nadie', [])
  await add('Ajena', -1, stranger)
  await add('Retirada', -1)
  await client.subscribe('videoSessionsClient')
  expect(watchable()).toEqual(['Corredores', 'Retirada', 'Todos'])

  await owner.call('removeVideoSession', (await db.videoSessions.findOne({ team: owner.id, name: 'Retirada' }))!._id)
  await db.clients.update(client.id, (stored) => void (stored.tags = []))
  await expect.poll(watchable).toEqual(['Todos'])
})
