import { runPostgres } from '../server/postgres'
import { median, tell, timeOf } from './figures'
import { startStudio } from './studio'

/** Measures a search among 10,000 exercises, from a key to the server's answer, without drawing it. */

const postgres = await runPostgres()
const keys = ['press banca', 'remo barra', 'sentadillas', 'a'].flatMap((text) =>
  Array.from(text, (_, index) => text.slice(0, index + 1)))

for (const [name, database] of [['embedded', ''], ['PostgreSQL', postgres.address]] as const) {
  const { trainer, addExercises, close } = await startStudio({ database })
  await addExercises(10_000)
  const search = (typed: string) => new Promise<void>((ready) => {
    const close = trainer.connection.open('allExercises', [24, typed, true, [], 'or'], () => {
      close()
      ready()
    })
  })
  const waits: number[] = []
  for (const typed of [...keys, ...keys]) waits.push(await timeOf(() => search(typed)))
  tell(`a search among 10000 exercises, ${name}`, median(waits), ' ms')
  tell('the slowest of them', Math.max(...waits), ' ms')
  await close()
}
await postgres.end()
