import { expect, it } from 'vitest'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import { quotaJobs } from '@/server/platform/limits/quota'
import { testServer } from '../support'
import { longAgo, refused, testTeam } from '../team'

/** A server with the real limits. */
const { server, owner, collaborator, client, stranger, absentClient, insert } =
  await testTeam({}, () => testServer({ LIMIT_FACTOR: '1' }))

const gigabytes = (collection: ServerCollection, count: number, meta: object) =>
  insert(collection, { size: count * 1024 ** 3, meta })
const plan = () => collaborator.call('addEventToClient', {
  clientId: client.id, type: 'bodyStats', title: 'Métricas', date: longAgo,
})

const measure = (job: keyof typeof quotaJobs = 'measureTeams') => quotaJobs[job].run(server.services)

it('A team can store no more once its documents and files fill its space, while other teams can', async () => {
  await gigabytes('Images', 6, { team: owner.id })
  await gigabytes('VoiceNotes', 5, { from: client.id })
  await measure()
  const event = await plan()

  await gigabytes('VoiceNotes', 2, { from: collaborator.id })
  await measure()
  await expect(plan()).rejects.toMatchObject(refused('ha llenado su espacio'))
  await stranger.call('markAgendaSeen')

  // Removing is never refused, and soon makes room.
  await collaborator.call('removeEventToClient', event!)
  await server.services.db.Images.removeAll({ 'meta.team': owner.id })
  await measure('measureFullTeams')
  await plan()
})

it('Uploads that never finish take up space, too', async () => {
  const announced = (meta: object) => insert('uploads', { collection: 'Images', file: { size: 4 * 1024 ** 3, meta } })
  await announced({ team: owner.id })
  await measure()
  await plan()
  await announced({ from: client.id })
  await measure()
  await expect(plan()).rejects.toMatchObject(refused('ha llenado su espacio'))
  await server.services.db.uploads.removeAll({})
  await measure('measureFullTeams')
})

it('Pictures of a client count only once a trainer has accepted him, for which archiving is not enough', async () => {
  const madeUp = await absentClient('Falsa', [], { subscriptionData: { isUninvited: true } })
  await gigabytes('Images', 20, { team: owner.id, clientId: madeUp })
  await measure()
  await plan()
  await owner.call('archiveClient', madeUp)
  await measure()
  await plan()
  await owner.call('reactivateClient', madeUp)
  await measure()
  await expect(plan()).rejects.toMatchObject(refused('ha llenado su espacio'))
})

it('If a person has thousands of tasks, their size is added up in small groups', async () => {
  const { database } = server.services
  async function statements(): Promise<number> {
    let count = 0
    const query: typeof database.query = (...asked) => {
      count++
      return database.query(...asked)
    }
    await quotaJobs.measureTeams.run({ ...server.services, database: { ...database, query } })
    return count
  }
  const before = await statements()
  await database.query(`INSERT INTO "calEvents" SELECT 'pile' || number, 1, jsonb_build_object('clientId', $1::text)
    FROM generate_series(1, 10000) AS number`, [client.id])
  expect(await statements() - before).toBeGreaterThanOrEqual(9)
})
