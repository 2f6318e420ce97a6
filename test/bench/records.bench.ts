import { randomBytes } from 'node:crypto'
import { runPostgres } from '../server/postgres'
import { median, tell } from './figures'
import { processorTimes } from './processor'
import { startStudio } from './studio'

/** Measures the processor time of a message and its reading, by the size of the client's record. */

const times = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index))
const at = (day: number) => new Date(Date.UTC(2016, 0, 1 + day)).toISOString()
/** Returns random text that can be compressed to half its length, like what people write. */
const text = (length: number) => randomBytes(length / 2).toString('hex')

/** Returns the parts of a record that grow: a check for each week and a plan for each month. */
const record = (weeks: number) => ({
  evolution: {
    height: '170', metrics: [],
    checks: times(weeks, (week) =>
      ({ date: at(week * 7), metrics: Object.fromEntries(times(10, (metric) => [`metric${metric}`, text(60)])) })),
  },
  nutrition: { plan: times(weeks / 4, () => ({ description: text(10_000) })) },
})

async function measure(name: string, database: string): Promise<void> {
  const { trainer, newClient, db, close } = await startStudio({ database })
  const clients = []
  for (const weeks of [0, 52, 520]) {
    const client = await newClient(record(weeks))
    await client.subscribe('clientProfileByUserIdBasic', client.accountId)
    await client.subscribe('allMessagesOfId', trainer.id, 100)
    const size = JSON.stringify(await db.clients.get(client.id)).length
    clients.push({ client, size, costs: [] as number[] })
  }
  const used = () => Object.values(processorTimes()).reduce((sum, time) => sum + time, 0)
  for (let round = 0; round < 5; round++) {
    for (const { client, costs } of clients) {
      const before = used()
      for (let message = 0; message < 20; message++) {
        await trainer.call('addMessage', '¿Qué tal ha ido hoy?', client.id, 'clients')
        await client.call('readMessage', trainer.id, client.id)
      }
      costs.push((used() - before) / 20)
    }
  }
  for (const { size, costs } of clients) {
    tell(`a message and its reading on ${name}, record of ${Math.ceil(size / 1000)} kB`, median(costs), ' ms')
  }
  await close()
}

await measure('the embedded database', '')
const postgres = await runPostgres()
await measure('PostgreSQL', postgres.address)
await postgres.end()
