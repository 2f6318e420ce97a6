import { rmSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { bodyWeightId } from '@/both/evolution/metrics'
import type { New } from '@/both/store'
import type { Client } from '@/collections/clients'
import { findChromium } from '../programs'
import { startTestServer, testMember, type TestPage, testPage } from '../server/support'
import { appearance, median, tell } from './figures'

/** What a studio of 2,000 clients costs: to whoever opens it, and to all who have it open. */

const server = await startTestServer({ page: 'build/page' }, { DATABASE_URL: '' })
const { db } = server.services
const personalData = { name: 'Laura', surname: 'Vidal', phone: '600 123 456' }
const trainer = await testMember(server, 'professional', 'Laura', { personalData })
const { email } = (await db.accounts.get(trainer.accountId))!
const clients = await Promise.all(Array.from({ length: 2000 }, (_, index) => db.clients.insert(client(index))))

await firstRows()
await changes()
trainer.close()
await server.close()
rmSync(server.folder, { recursive: true, force: true })

/** Somebody who has trained here for a year. */
function client(index: number): New<Client> {
  const at = (day: number) => new Date(Date.UTC(2026, 0, 1 + day)).toISOString()
  const questions = Array.from({ length: 15 }, (_, question) =>
    ({ question: `¿Pregunta ${question}?`, answer: 'Una respuesta de algunas palabras' }))
  const weights = Array.from({ length: 52 }, (_, week) => ({ t: at(week * 7), y: '70.5' }))
  return {
    userId: `user${index}`,
    createdAt: at(index % 300),
    tags: ['Online', `Grupo ${index % 20}`],
    personalData: {
      name: `Marta ${index}`, surname: 'Ruiz', email: `marta${index}@example.com`, birthdate: at(0),
      notes: 'Correr una media maratón',
      parQ: ['no', 'no', 'no', 'no', 'no', 'no', 'no'], initialForm: questions, initialFormCompleted: true,
    },
    subscriptionData: {
      professionalId: trainer.id, collaboratorId: [trainer.id], status: 'active', planActive: true, plan_name: 'Online',
      mode: 'remote',
      compliance: { day: 100, week: index % 100, month: 50, lastCalEventCompleted: at(index % 365) },
    },
    evolution: {
      height: '170', goalText: '',
      metrics: [{ id: bodyWeightId, name: 'Peso corporal', unit: 'kg', data: weights }],
    },
  }
}

async function firstRows(): Promise<void> {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const signIns: number[] = []
  const returns: number[] = []
  for (let i = 0; i < 7; i++) {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
    const page = await context.newPage()
    await page.goto(`${server.address}/login`)
    await appearance(page, 'input[type=password]')
    const loaded = performance.now()
    await page.getByLabel('Nombre de usuario o email').fill(email)
    await page.getByLabel('Contraseña', { exact: true }).fill('contraseña')
    await page.keyboard.press('Enter')
    await appearance(page, '[data-row-id]')
    signIns.push(performance.now() - loaded)

    await page.goto(`${server.address}/clientes`, { waitUntil: 'commit' })
    returns.push(await appearance(page, '[data-row-id]'))
    await context.close()
  }
  await browser.close()
  tell('a sign-in to the first of 2000 clients', median(signIns), ' ms')
  tell('the page to the first of 2000 clients, when signed in', median(returns), ' ms')
}

/** The worst case: all who are online see the client that is changed. */
async function changes(): Promise<void> {
  let count = 0
  const change = async () => {
    const { _id } = clients[count++ % clients.length]!
    const start = performance.now()
    await trainer.call('addMultiTagsClient', [`Nueva ${count}`], [_id])
    return performance.now() - start
  }
  const open = (page: TestPage) => page.subscribe('allClientsIncludingArchivedOnlyPersonalData')
  await open(trainer)
  await repeat(200, change)
  const alone = await repeat(300, change)

  const others = Array.from({ length: 49 }, () => testPage(server))
  const { accountId, token } = await trainer.signIn(email, 'contraseña')
  await Promise.all(others.map(async (page) => {
    await page.call('resume', accountId, token)
    await open(page)
  }))
  const together = await repeat(300, change)
  tell('a change of a client with one trainer online', alone, ' ms')
  tell('a change of a client with 50 trainers online', together, ' ms')
  for (const page of others) page.close()
}

async function repeat(times: number, act: () => Promise<number>): Promise<number> {
  const values = []
  for (let i = 0; i < times; i++) values.push(await act())
  return median(values)
}
