import { fileURLToPath } from 'node:url'
import { takeFolder } from './dataFolder'
import { run } from './run'
import { startServer } from './server'
import { blame, readSettings } from './settings'

await run(async () => {
  const settings = readSettings(process.env)
  const release = settings.DATABASE_URL ? undefined : await takeFolder(settings.DATA_DIR).catch(blame('DATA_DIR'))
  const server = await startServer(settings, { page: fileURLToPath(new URL('../page', import.meta.url)) })
  console.log(`Korvana: ${server.address}`)
  return {
    async close() {
      await server.close()
      release?.()
    },
  }
})
