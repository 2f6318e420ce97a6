import { setTimeout as pause } from 'node:timers/promises'
import { z } from 'zod'
import { methods, publications } from '@/server/declarations'
import { method } from '@/server/platform/declare'
import { startWatchdog } from '@/server/platform/limits/watchdog'
import { readSettings } from '@/server/platform/settings'
import { startServer } from '@/server/server'

/** Methods that block the server, which runs in a process of its own. */
const own = {
  stand: method('anyone', [], async ({ db }) => {
    await db.leads.count({})
    while (true) await Promise.resolve()
  }),
  search: method('anyone', [], ({ database }) => database.query('SELECT count(*) FROM generate_series(1, 1e15)')),
  /** Does much work without any long statement, right after a long one that is the server's own. */
  searchMuch: method('anyone', [], async ({ database }) => {
    setTimeout(() => void services.database.query('SELECT count(*) FROM generate_series(1, 3e7)'))
    await pause(100)
    const search = () => database.query('SELECT count(*) FROM generate_series(1, 3e6)')
    return (await Promise.all(Array.from({ length: 12 }, search))).length
  }),
  /** Blocks the thread without using it, as on a machine that sleeps. */
  sleep: method('anyone', [], () => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 4000)),
  take: method('anyone', [z.string()], (_, text) => text.length, { long: true }),
}
const settings = readSettings(process.env)
const { address, services } = await startServer(settings, {
  idle: true, declarations: { methods: { ...methods, ...own }, publications },
})
startWatchdog(settings.DATA_DIR, { forPeople: 2, forOwnWork: 600 })
console.log(`Listening at ${address} now`)
