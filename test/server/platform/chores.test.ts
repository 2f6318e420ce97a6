import { request } from 'node:http'
import { afterAll, expect, it, vi } from 'vitest'
import { Refusal } from '@/both/platform/caller'
import { DatabaseLost } from '@/server/platform/database/engines/database'
import { type Job, startJobs } from '@/server/platform/jobs'
import { forgetOldCalls } from '@/server/platform/once'
import type { Routes } from '@/server/platform/routes'
import { startTestServer, unique } from '../support'

const routes: Routes = {
  async 'POST /api/events'({ db }, { body, url }) {
    const _id = url.searchParams.get('id') ?? ''
    await db.leads.insert({ _id, email: '', name: '', surname: '', professionalId: '', createdAt: '' })
    if (!body.length) throw new Refusal('Falta la firma.')
    return { status: 200, json: body.toString('hex') }
  },
}
const server = await startTestServer({ declarations: { methods: {}, publications: {}, routes } }, {
  TIME_ZONE: 'Asia/Kolkata',
})
const { services } = server
afterAll(() => server.close())

/** Runs a job with two schedulers, as of two processes, until it has run `most` times. Returns when runs were due. */
async function runsOf(name: string, job: Omit<Job, 'run'>, most = 0): Promise<string[]> {
  const runs: string[] = []
  const jobs: Record<string, Job> = { [name]: { ...job, run: async (_, due) => runs.push(due.toISOString()) } }
  const schedulers = await Promise.all([startJobs(services, jobs), startJobs(services, jobs)])
  await expect.poll(() => runs.length).toBeGreaterThanOrEqual(most)
  await Promise.all(schedulers.map((scheduler) => scheduler.close()))
  return runs
}

it('Each run of a job happens in only one process', async () => {
  const runs = await runsOf(unique('job'), { at: '* * * * * *' }, 3)
  expect(runs).toEqual([...new Set(runs)])
})

it('A missed run is made up for once if the job wants that, by the time zone of the settings', async () => {
  const name = unique('job')
  const nightly = { at: '0 3 * * *', catchUpHours: 24 }
  expect(await runsOf(name, nightly)).toEqual([])
  await services.database.query(`UPDATE jobs SET due = due - interval '5 days' WHERE name = $1`, [name])
  expect(await runsOf(name, { at: nightly.at })).toEqual([])
  expect(await runsOf(name, nightly)).toEqual([expect.stringContaining('T21:30:00.000Z')])
  expect(await runsOf(name, nightly)).toEqual([])
})

it('A run at a time when the clock was an hour ahead does not prevent the following ones', async () => {
  const name = unique('job')
  await runsOf(name, { at: '* * * * * *' }, 1)
  await services.database.query(`UPDATE jobs SET due = due + interval '1 hour' WHERE name = $1`, [name])
  expect((await runsOf(name, { at: '* * * * * *' }, 3)).length).toBeGreaterThan(2)
})

it('Servers whose clocks are hours ahead of the database still run each job only once', async () => {
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 3 * 3_600_000 })
  const runs = await runsOf(unique('job'), { at: '* * * * * *' }, 3)
  vi.useRealTimers()
  expect(runs).toEqual([...new Set(runs)])
})

it('A job that is due during an outage of the database runs once the database is back', async () => {
  const name = unique('job')
  const nightly = { at: '0 3 * * *', catchUpHours: 24 }
  await runsOf(name, nightly)
  await services.database.query(`UPDATE jobs SET due = due - interval '5 days' WHERE name = $1`, [name])

  const { query } = services.database
  const outages = [1, 2]
  const gone = () => outages.pop() ? Promise.reject(new DatabaseLost('Gone')) : undefined
  const claiming = vi.spyOn(services.database, 'query')
    .mockImplementation((sql, values) => (sql.includes('former') && gone()) || query(sql, values))
  const run = vi.fn<Job['run']>(async () => gone())
  const scheduler = await startJobs(services, { [name]: { ...nightly, run } })
  await scheduler.close()
  claiming.mockRestore()
  expect([outages, run.mock.calls.length]).toEqual([[], 1])
})

it('The answers of calls are stored for as long as devices can repeat the calls', async () => {
  await services.database.query(`INSERT INTO calls (key, outcome, at) VALUES
    ('gone', '{}', now() - interval '31 days'), ('old', '{"answer":"1"}', now() - interval '29 days')`)
  await forgetOldCalls.run(services, new Date())
  expect(await services.database.query('SELECT key, outcome FROM calls')).toEqual([
    { key: 'old', outcome: '{"answer":"1"}' },
  ])
})

it('Old calls are deleted in groups of 1000, so that others are served in between', async () => {
  const { database } = services
  await database.query(`INSERT INTO calls SELECT 'many' || number, '{}', now() - interval '31 days'
    FROM generate_series(1, 5000) AS number`)
  const parts: number[] = []
  const query: typeof database.query = async (...asked) => {
    const rows = await database.query(...asked)
    parts.push(rows.length)
    return rows as never
  }
  await forgetOldCalls.run({ ...services, database: { ...database, query } }, new Date())
  expect(parts).toEqual([1000, 1000, 1000, 1000, 1000, 0])
})

it.each([
  ['POST', Buffer.from([0xff, 0x20, 0x0a]), 200, '"ff200a"'],
  ['POST', Buffer.alloc(0), 400, '{"reason":"Falta la firma."}'],
  ['POST', Buffer.alloc(1024 * 1024 + 1), 413, ''],
  ['PUT', Buffer.from('x'), 404, ''],
])('A route gets the raw body, and its changes are atomic (%#)', async (method, body, status, text) => {
  const id = unique('event')
  const answer = await fetch(`${server.address}/api/events?id=${id}`, { method, body })
  expect([answer.status, await answer.text()]).toEqual([status, text])
  expect(await services.db.leads.count({ _id: id })).toBe(status === 200 ? 1 : 0)
})

it('Unfinished requests of one address may need only a limited amount of memory', async () => {
  const length = 1024 * 1024
  const refused: unknown[] = []
  const begun = Array.from({ length: 12 }, () => {
    const asked = request(`${server.address}/api/events`, { method: 'POST', headers: { 'Content-Length': length } })
    asked.on('error', () => {}).on('response', ({ statusCode }) => refused.push(statusCode))
    asked.write(Buffer.alloc(length - 1))
    return asked
  })
  await expect.poll(() => refused).toEqual([413, 413, 413, 413])
  for (const asked of begun) asked.destroy()
  const again = () => fetch(`${server.address}/api/events?id=${unique('event')}`, { method: 'POST', body: 'x' })
  await expect.poll(async () => (await again()).status).toBe(200)
})
