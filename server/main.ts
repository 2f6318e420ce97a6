import { fileURLToPath } from 'node:url'
import { takeFolder } from './platform/dataFolder'
import { run } from './platform/run'
import { blame, readSettings } from './platform/settings'
import { startServer } from './server'

await run(async () => {
  const settings = readSettings(process.env)
  const release = settings.DATABASE_URL ? undefined : await takeFolder(settings.DATA_DIR).catch(blame('DATA_DIR'))
  const server = await startServer(settings, { page: fileURLToPath(new URL('../page', import.meta.url)) })
  console.log(`Korvana: ${server.address}`)
  // That address leads to the clients' login, where nobody can sign up.
  console.log(`Los entrenadores entran y se registran en ${server.address}/login`)
  return {
    async close() {
      await server.close()
      release?.()
    },
  }
})
