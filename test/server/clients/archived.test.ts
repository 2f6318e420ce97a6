import { expect, it } from 'vitest'
import { containing } from '@/both/platform/selector'
import { daysFromNow } from '@/server/demo/days'
import { mayRead } from '@/server/platform/files/rights'
import { longAgo, testTeam } from '../team'

const { db, owner, collaborator, client, absentClient, insert } = await testTeam()

it('An archived client keeps his calendar and his sessions, and gets videos and documents back later', async () => {
  const ofTeam = { team: owner.id, removed: false, createdAt: longAgo }
  const docId = await insert('Documents', { name: 'Dieta', size: 1, type: 'text/plain', meta: ofTeam })
  await insert('filesForClients', { ...ofTeam, name: 'Dieta', docId, visibleAllClients: true })
  await insert('videoSessions', { ...ofTeam, name: 'Yoga', visibility: -1 })
  const task = { clientId: client.id, type: 'workout', workout: { name: 'Pierna', exercises: [] }, removed: false }
  const plan = (title: string, days: number) => insert('calEvents', { ...task, title, date: daysFromNow(days) })
  const [past, coming] = [await plan('Pasado', -2), await plan('Próximo', 2)]
  const session = { ...ofTeam, date: daysFromNow(2), participants: [client.id], joinURL: 'https://example.com' }
  const sessionId = await insert('liveSessions', { ...session, title: 'Pilates', tags: 'public', public: false })

  const today = daysFromNow(0)
  await Promise.all([
    client.subscribe('calEvents', client.accountId),
    client.subscribe('calEvents', client.accountId, 1, today),
    // The page itself says which day is today, so it may send any.
    client.subscribe('calEvents', client.accountId, -1, daysFromNow(9)),
    client.subscribe('workoutsClient', [past, coming]),
    client.subscribe('getCalWorkout', coming),
    client.subscribe('allCalEventsPerClient', client.id),
    client.subscribe('singleLiveSession', sessionId),
    client.subscribe('videoSessionsClient'),
    client.subscribe('allFilesForClient'),
    client.subscribe('docsForClient'),
  ])
  const names = ['calEvents', 'liveSessions', 'videoSessions', 'filesForClients', 'Documents'] as const
  const given = () => names.flatMap((name) => client.cache.collection(name).find().map(({ _id }) => _id)).length
  const { accountId, id: clientId } = client
  const opensFile = async () =>
    mayRead(db, { kind: 'client', accountId, clientId, teamId: owner.id, trainerIds: [] }, 'Documents',
      (await db.Documents.get(docId))!)
  expect([given(), await opensFile()]).toEqual([6, true])

  await owner.call('archiveClient', client.id)
  await expect.poll(given).toBe(3)
  expect(client.cache.collection('liveSessions').get(sessionId)).toMatchObject({ title: 'Pilates' })
  const ids = client.cache.collection('calEvents').find().map(({ _id }) => _id)
  expect(ids.toSorted()).toEqual([past, coming].toSorted())
  expect(await opensFile()).toBe(false)

  await owner.call('reactivateClient', client.id)
  await expect.poll(given).toBe(6)
})

it('An archived client loses places that others can book, and on his return gets those that are free', async () => {
  const place = { participants: [client.id], team: owner.id, removed: false, tags: 'public' as const }
  const session = (title: string, days: number, limit: number | '', isPublic = true) =>
    insert('liveSessions', { ...place, title, date: daysFromNow(days), limit, public: isPublic })
  const begun = await session('Empezada', 0, '')
  await db.liveSessions.update(begun, (stored) => void (stored.date = new Date(Date.now() - 600_000).toISOString()))
  const [closed, cancelled] = [await session('Cerrada', 2, ''), await session('Anulada', 2, '')]
  const left = [await session('Pocas plazas', 2, 1), await session('Sin límite', 2, ''), begun, closed, cancelled]
  const kept = [await session('Pasada', -2, 1), await session('Suya', 2, 1, false)]
  await owner.call('archiveClient', client.id)
  await owner.call('archiveClient', client.id)
  const holds = async (id: string) => (await db.liveSessions.get(id))?.participants.includes(client.id)
  const held = () => Promise.all([...left, ...kept].map(holds))
  expect(await held()).toEqual([false, false, false, false, false, true, true])

  await db.liveSessions.update(left[0]!, ({ participants }) => void participants.push('other'))
  await db.liveSessions.update(closed, (stored) => void (stored.public = false))
  await client.call('removeParticipantLiveSession', cancelled, client.id)
  await owner.call('reactivateClient', client.id)
  expect(await held()).toEqual([false, true, true, false, false, true, true])
})

it('Other calls are served while an archived client gives up dozens of places, and gets them back', async () => {
  const session = { team: owner.id, removed: false, title: 'Pilates', date: daysFromNow(2), public: true }
  const clientId = await absentClient('Ana', [collaborator])
  for (let count = 0; count < 25; count++) await insert('liveSessions', { ...session, participants: [clientId] })
  const held = () => db.liveSessions.count({ participants: containing(clientId) })
  const during = async (method: 'archiveClient' | 'reactivateClient') => {
    const state = { isOver: false }
    const done = owner.call(method, clientId).finally(() => (state.isOver = true))
    const seen = new Set<number>()
    while (!state.isOver) seen.add(await held())
    await done
    return [seen.size > 2, await held()]
  }
  expect([await during('archiveClient'), await during('reactivateClient')]).toEqual([[true, 0], [true, 25]])

  // A client who is archived again while he is still being reactivated loses no place.
  await owner.call('archiveClient', clientId)
  const returning = owner.call('reactivateClient', clientId)
  while (!(await held()));
  await Promise.all([returning, collaborator.call('archiveClient', clientId)])
  expect([await held(), await during('reactivateClient')]).toEqual([0, [true, 25]])
})
