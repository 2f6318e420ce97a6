import { randomBytes } from 'node:crypto'
import { readSettings } from '@/server/platform/settings'
import { type Options, type Server, startServer } from '@/server/server'
import { fillStudio } from './studio'

/** Starts Korvana on the folder, puts the studio in unless it is there already, and tells whom to sign in as. */
export async function startDemo(folder: string, options: Options): Promise<Server> {
  const server = await startServer(readSettings({ ...process.env, DATABASE_URL: '', DATA_DIR: folder }), options)
  const password = process.env.DEMO_PASSWORD || randomBytes(6).toString('hex')
  const isNew = !(await server.services.db.accounts.count({}))
  const people = isNew ? await fillStudio(server.services, password) : []

  console.log(`Korvana: ${server.address}`)
  if (isNew) console.log(`Demostración: nada se guarda. Todos entran con la contraseña ${password}`)
  for (const { email, who } of people) console.log(`  ${email.padEnd(30)} ${who}`)
  return server
}
