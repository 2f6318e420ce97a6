import { z } from 'zod'
import { methods, publications } from '@/server/declarations'
import { method } from '@/server/platform/declare'
import { watchThreads } from '@/server/platform/limits/standstill'
import { readSettings } from '@/server/platform/settings'
import { startServer } from '@/server/server'

/** A server in a process of its own, with methods that never come back. */
const own = {
  stand: method('anyone', [], async ({ db }) => {
    await db.leads.count({})
    while (true) await Promise.resolve()
  }),
  search: method('anyone', [], ({ database }) => database.query('SELECT count(*) FROM generate_series(1, 1e15)')),
  /** As on a machine that sleeps, the thread is not heard and does nothing. */
  sleep: method('anyone', [], () => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 4000)),
  take: method('anyone', [z.string()], (_, text) => text.length, { long: true }),
}
const settings = readSettings(process.env)
const { address } = await startServer(settings, {
  idle: true, declarations: { methods: { ...methods, ...own }, publications },
})
watchThreads(settings.DATA_DIR, { forPeople: 2, forOwnWork: 600 })
console.log(`Listening at ${address} now`)
