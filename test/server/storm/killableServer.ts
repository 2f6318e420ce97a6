import { setTimeout as pause } from 'node:timers/promises'
import { jobs } from '@/server/declarations'
import { DatabaseLost, NoConnection } from '@/server/platform/database/engines/database'
import { patience } from '@/server/platform/database/engines/silence'
import { readSettings } from '@/server/platform/settings'
import { startServer } from '@/server/server'
import { setClock } from '../../clock'
import { randomOf } from '../../random'

/** Sets the clock wrong by up to five minutes: servers and the database never have exactly the same time. */
const luckOfClock = randomOf(`clock ${process.env.SERVER_NUMBER}`)
const mostMinutes = 5
setClock(Array.from({ length: 100 }, () => Math.round((2 * luckOfClock() - 1) * mostMinutes * 60_000)))

/** A server that a test can kill. Its database fails again and again, and its nightly jobs run every few seconds. */
const { address, services } = await startServer(readSettings(process.env))
// Set only now: the start fails without a database, and its connection there leads through the busy test process.
patience.silence = 500

// Prints the id of each stored mail. The test expects all of these mails, whatever happens to this process.
const { mails } = services.db
const keep = mails.insertMissing.bind(mails)
mails.insertMissing = async (letters) => {
  await keep(letters)
  for (const { _id } of letters) console.log(`Keeps the letter ${_id}`)
}
console.log(`Listening at ${address} now`)

/** Makes the database fail for a moment. The first write still takes effect, but its answer is lost. */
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
  const luck = randomOf('jobs')
  for (const all = Object.values(jobs); ; await pause(500 * luck())) {
    // A job that fails is repeated at its next turn.
    await all[Math.floor(luck() * all.length)]!.run(services, new Date(), new Date()).catch(() => {})
  }
}
void work()

for (const luck = randomOf(`database ${process.env.SERVER_NUMBER}`); ; await failDatabase()) await pause(1500 * luck())
