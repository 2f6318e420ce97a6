import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { lockFolder, workAsOwner } from './platform/dataFolder'
import { startWatchdog } from './platform/limits/watchdog'
import { run } from './platform/run'
import { blame, readSettings, type Settings } from './platform/settings'
import { startServer } from './server'

function databaseOf({ DATABASE_URL }: Settings): string {
  if (!DATABASE_URL) return 'base de datos propia'
  const { host, pathname } = new URL(DATABASE_URL)
  return `PostgreSQL ${host}${pathname}`
}

await run(async () => {
  const settings = readSettings(process.env)
  if (existsSync(settings.DATA_DIR)) await workAsOwner(settings.DATA_DIR)
  const release = settings.DATABASE_URL ? undefined : await lockFolder(settings.DATA_DIR).catch(blame('DATA_DIR'))
  const server = await startServer(settings, { page: fileURLToPath(new URL('../page', import.meta.url)) })
  // The watchdog starts only now, because a start may take minutes if an update changes stored data.
  startWatchdog(settings.DATA_DIR)
  console.log(`Korvana: ${server.address}`)
  // The address above opens the clients' login, where nobody can sign up.
  console.log(`Los entrenadores entran y se registran en ${server.address}/login`)
  console.log(`Datos: ${databaseOf(settings)}, archivos en ${settings.DATA_DIR}`)
  if (settings.MAIL_URL && !process.env.MAIL_FROM) {
    console.error(`MAIL_FROM: falta el remitente, y los correos salen de ${settings.MAIL_FROM}`)
  }
  return {
    async close() {
      await server.close()
      release?.()
    },
  }
})
