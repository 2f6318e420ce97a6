import { existsSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import { indexes } from './declarations'
import { copyRecords } from './platform/database/copy'
import { openDatabase } from './platform/database/engines/open'
import { newProcessName } from './platform/database/processes/vanished'
import { lockFolder, workAsOwner } from './platform/dataFolder'
import { run } from './platform/run'
import { blame, readSettings, SettingsError } from './platform/settings'

/** Copies the embedded database to a PostgreSQL server. The operator runs this as `npm run move`. */
await run(async () => {
  const { DATA_DIR, DATABASE_URL: url } = readSettings(process.env)
  if (!url) throw new SettingsError('DATABASE_URL: falta la dirección de la base de datos de PostgreSQL')
  const folder = join(DATA_DIR, 'database')
  if (!existsSync(folder)) throw new SettingsError(`DATA_DIR: no hay ninguna base de datos propia en ${folder}`)
  const former = `${folder}.old`
  if (existsSync(former)) throw new SettingsError(`DATA_DIR: ya existe ${former}. Muévela, y repite la orden.`)
  await workAsOwner(DATA_DIR)
  const release = await lockFolder(DATA_DIR)
  const processName = newProcessName()
  const to = await openDatabase({ url, processName }).catch(blame('DATABASE_URL'))
  const from = await openDatabase({ folder, processName })
  console.log('Copiando los datos a PostgreSQL. Puede tardar unos minutos…')
  const copied = await copyRecords(from, to, indexes).catch(blame('DATABASE_URL'))
    .finally(() => Promise.all([from.close(), to.close()]))
  // Otherwise a start without `DATABASE_URL` would go on with the old data, and nobody would notice.
  await rename(folder, former)
  release()
  console.log(`Copiados ${copied} registros. Inicia Korvana con este DATABASE_URL. Los de antes están en ${former}`)
  process.exit()
})
