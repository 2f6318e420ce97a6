import { setTimeout as pause } from 'node:timers/promises'
import { DatabaseLost, NoConnection } from '@/server/platform/database/database'
import { readSettings } from '@/server/platform/settings'
import { startServer } from '@/server/server'
import { dice } from './dice'

/** A server for a test to kill, whose database fails again and again. */
const { address, services: { database } } = await startServer(readSettings(process.env), { idle: true })
console.log(`Listening at ${address} now`)

/** Nothing is written for a moment, and of what had just been written nobody hears. */
async function failDatabase(): Promise<void> {
  const { hold, write } = database
  let hasWritten = false
  database.hold = () => Promise.reject(new NoConnection())
  database.write = async (...planned) => {
    if (!hasWritten) {
      hasWritten = true
      await write.apply(database, planned)
    }
    throw new DatabaseLost()
  }
  await pause(100)
  Object.assign(database, { hold, write })
}

for (const luck = dice(Number(process.env.STORM_SEED)); ; await failDatabase()) await pause(1500 * luck())
