import { setTimeout as pause } from 'node:timers/promises'
import { jobs } from '@/server/declarations'
import { DatabaseLost, NoConnection } from '@/server/platform/database/engines/database'
import { patience } from '@/server/platform/database/engines/silence'
import { readSettings } from '@/server/platform/settings'
import { startServer } from '@/server/server'
import { setClock } from '../../clock'
import { luckOf } from '../../luck'

/** Two servers beside each other never have the same time, and the database has its own. */
const luckOfClock = luckOf(`clock ${process.env.SERVER_NUMBER}`)
const mostMinutes = 5
setClock(Array.from({ length: 100 }, () => Math.round((2 * luckOfClock() - 1) * mostMinutes * 60_000)))

/** A server for a test to kill, whose database fails again and again. Its nights come every few seconds. */
const { address, services } = await startServer(readSettings(process.env))
// Only now: a start without the database ends at once, and the way there leads through the busy test.
patience.silence = 500

// The test expects each letter of which it reads here, whatever becomes of this process.
const { mails } = services.db
const keep = mails.insertMissing.bind(mails)
mails.insertMissing = async (letters) => {
  await keep(letters)
  for (const { _id } of letters) console.log(`Keeps the letter ${_id}`)
}
console.log(`Listening at ${address} now`)

/** Nothing is written for a moment, and of what had just been written nobody hears. */
async function failDatabase(): Promise<void> {
  const { database } = services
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

async function work(): Promise<void> {
  const luck = luckOf('jobs')
  for (const all = Object.values(jobs); ; await pause(500 * luck())) {
    // One that fails is done at its next turn.
    await all[Math.floor(luck() * all.length)]!.run(services, new Date(), new Date()).catch(() => {})
  }
}
void work()

for (const luck = luckOf(`database ${process.env.SERVER_NUMBER}`); ; await failDatabase()) await pause(1500 * luck())
