import { rmSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { bodyWeightId } from '@/both/evolution/metrics'
import { entryDate, measured, restingPulse } from '@/server/demo/evolution/checks'
import { findChromium } from '../programs'
import { memberPassword, startTestServer, testMember } from '../server/support'
import { appearance, median, tell } from './figures'

/** The first visit to the evolution of a client who has been measured every week for six years. */

const server = await startTestServer({ page: 'build/page', idle: false }, { DATABASE_URL: '' })
const checks = Array.from({ length: 300 }, (_, week) => measured(70 + (week % 40) / 4, 60, entryDate(-7 * week)))
const metrics = [{ id: bodyWeightId, name: 'Peso corporal', unit: 'kg' }, restingPulse]
const trainer = await testMember(server, 'professional', 'Laura')
const client = await testMember(server, 'client', 'Marta', {
  subscriptionData: { professionalId: trainer.id },
  evolution: { metrics, checks },
})
const browser = await chromium.launch({ executablePath: findChromium() })

const visits = [
  ['the trainer\'s', trainer, `/clientes/${client.id}/evolucion`, 1280],
  ['the client\'s', client, '/metricas', 390],
] as const
for (const [whose, member, path, width] of visits) {
  const login = await member.signIn(member.email, memberPassword)
  const localStorage = [{ name: 'korvana-login', value: JSON.stringify(login) }]
  const storageState = { cookies: [], origins: [{ origin: server.address, localStorage }] }
  const waits: number[] = []
  for (let i = 0; i < 5; i++) {
    const page = await browser.newPage({ viewport: { width, height: 844 }, storageState })
    await page.goto(server.address + path, { waitUntil: 'commit' })
    waits.push(await appearance(page, 'canvas[width]'))
    await page.close()
  }
  tell(`${whose} page to the chart and the table of 300 checks`, median(waits), ' ms')
  member.close()
}

await browser.close()
await server.close()
rmSync(server.folder, { recursive: true, force: true })
