import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import { DatabaseLost } from '@/server/platform/database/engines/database'
import { openPostgres } from '@/server/platform/database/engines/postgres'
import { databaseLine } from '../databaseLine'
import { testMember, testServer, unique } from '../support'

const address = process.env.TEST_DATABASE_URL

it.runIf(address)('A change is saved once, even if the connection to the database has died silently', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const line = await databaseLine()
  onTestFinished(line.cut)
  const server = await testServer({ DATABASE_URL: line.address })
  onTestFinished(server.close)
  const owner = await testMember(server, 'professional', 'Eva')
  const other = await openPostgres(address!, unique('other'))
  onTestFinished(other.close)

  // This connection is just as silent, but not dead.
  const slow = other.run('SELECT pg_sleep(9)')
  line.dropSilently()
  await owner.call('saveLead', 'ana@example.com', 'Ana', 'Gil', owner.id)
  expect(await server.services.db.leads.count({ professionalId: owner.id })).toBe(1)
  await slow
})

it.runIf(address)('A dead connection is detected during a long query or result, but a slow one is kept', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const line = await databaseLine()
  onTestFinished(line.cut)
  const [far, near] = await Promise.all([line.address, address!].map((each) => openPostgres(each, unique('one'))))
  onTestFinished(near!.close)
  const [asking, answered, slow] = await Promise.all([far!.hold(), far!.hold(), near!.hold()])
  const answer = answered.query(`SELECT repeat('long', 25000), pg_sleep(0.01) FROM generate_series(1, 1000)`)
  await pause(500)
  line.dropSilently()
  const lost = [answer, asking.query('SELECT length($1)', ['long'.repeat(5e6)])]
  // As on a database server that does not show which statements are running.
  await slow.query('SET track_activities = off')
  const heard = lost.map((each) => expect(each).rejects.toThrow(DatabaseLost))
  await Promise.all([slow.query('SELECT pg_sleep(9)'), ...heard])
  slow.release(true)
})
