import { createInterface } from 'node:readline/promises'
import { Refusal } from '@/both/platform/caller'
import { deletionOf } from './deletion'
import { lockFolder, workAsOwner } from './platform/dataFolder'
import { run } from './platform/run'
import { readSettings, SettingsError } from './platform/settings'
import { startServer } from './server'

/** Deletes the person who signs in with an address. The operator runs this as `npm run forget`. */

/** Asks the operator to confirm. Without a terminal the answer comes from the input, whose end means no. */
async function isSure(): Promise<boolean> {
  const terminal = createInterface({ input: process.stdin, output: process.stdout })
  const ended = new Promise<string>((resolve) => terminal.once('close', () => resolve('')))
  const answer = await Promise.race([terminal.question('No se puede deshacer. Escribe BORRAR para seguir: '), ended])
  terminal.close()
  return answer.trim() === 'BORRAR'
}

/** Rewrites the files of the embedded database, where deleted texts would otherwise stay until they are overwritten. */
const rewriting = ['SET wal_recycle = off', 'VACUUM FULL', 'SELECT pg_switch_wal()', 'CHECKPOINT']

await run(async () => {
  const email = process.argv.at(-1)!
  if (!email.includes('@')) throw new SettingsError('¿A quién? npm run forget -- ana@example.com')
  const settings = readSettings({ ...process.env, HOST: '', PORT: '0' })
  await workAsOwner(settings.DATA_DIR)
  const release = settings.DATABASE_URL ? undefined : await lockFolder(settings.DATA_DIR)
  const { services, close } = await startServer(settings, { idle: true })
  try {
    const deletion = await deletionOf(services, email)
    if (!deletion) throw new SettingsError(`Nadie tiene una cuenta con el email ${email}`)
    console.log(deletion.about.join('\n'))
    if (!await isSure()) throw new SettingsError('No se ha borrado nada.')
    await deletion.run()
    await services.background.finish()
    if (!settings.DATABASE_URL) for (const step of rewriting) await services.database.run(step)
    console.log('Borrado.')
  } catch (error) {
    throw error instanceof Refusal ? new SettingsError(error.reason) : error
  } finally {
    await close()
    release?.()
  }
  process.exit()
})
