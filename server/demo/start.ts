import { randomBytes } from 'node:crypto'
import { readSettings } from '@/server/platform/settings'
import { type Options, type Server, startServer } from '@/server/server'
import { cardLines, startPaymentService } from './payments/service'
import { fillStudio } from './studio'

/** Starts Korvana on the folder, adds the studio unless it is there already, and prints who can sign in. */
export async function startDemo(folder: string, options: Options): Promise<Server> {
  const payments = await startPaymentService(folder)
  const settings = readSettings({ ...process.env, ...payments.environment, DATABASE_URL: '', DATA_DIR: folder })
  const server = await startServer(settings, options)
  await payments.events.sendTo(`${server.address}/api/stripe`)
  const password = process.env.DEMO_PASSWORD || randomBytes(6).toString('hex')
  const isNew = !(await server.services.db.accounts.count({}))
  const people = isNew ? await fillStudio(server.services, payments, password) : []

  console.log(`Korvana: ${server.address}`)
  if (isNew) console.log(['Los pagos son simulados. Tarjetas de prueba:', ...cardLines].join('\n'))
  if (isNew) console.log(`Demostración: nada se guarda. Todos entran con la contraseña ${password}`)
  for (const { email, who } of people) console.log(`  ${email.padEnd(30)} ${who}`)
  if (isNew) console.log(`La página pública del estudio: ${server.address}/vidal/landing`)
  return { ...server, close: () => payments.close().then(server.close) }
}
