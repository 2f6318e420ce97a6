import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { fillStudio } from './demo/studio'
import { run } from './run'
import { startServer } from './server'
import { readSettings } from './settings'

/** Korvana with a small studio in it, to look around. Nothing is kept. */
await run(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'korvana-demo-'))
  const removeFolder = () => rmSync(folder, { recursive: true, force: true })
  process.once('exit', removeFolder)
  const settings = readSettings({ ...process.env, DATABASE_URL: '', DATA_DIR: folder })
  const server = await startServer(settings, {
    page: fileURLToPath(new URL('../page', import.meta.url)),
    throwaway: true,
  })
  const password = process.env.DEMO_PASSWORD || randomBytes(6).toString('hex')
  const people = await fillStudio(server.services, password)

  console.log(`Korvana: ${server.address}`)
  console.log(`Demostración: nada se guarda. Todos entran con la contraseña ${password}`)
  for (const { email, who } of people) console.log(`  ${email.padEnd(30)} ${who}`)
  return server
})
