import { rmSync } from 'node:fs'
import { chromium } from 'playwright-core'
import type { ProgramTask } from '@/collections/programs'
import { now } from '@/collections/types'
import { simple } from '@/server/demo/training/items'
import { newId } from '@/server/platform/database/store'
import { catalogue } from '@/server/training/catalogue'
import { findChromium } from '../programs'
import { memberPassword, startTestServer, testMember } from '../server/support'
import { median, tell } from './figures'

/** The editor with a program of 52 weeks: every day has a workout of eight exercises, and cardio. */

const server = await startTestServer({ page: 'build/page' }, { DATABASE_URL: '' })
const { db } = server.services
const personalData = { name: 'Laura', surname: 'Vidal', phone: '600 123 456' }
const trainer = await testMember(server, 'professional', 'Laura', { personalData })

const exercises = catalogue.slice(0, 8).map(({ name, description }) => simple(name, 4, '10 reps', 60, description))
const dayTasks = (): ProgramTask[] => [
  { id: newId(), type: 'workout', title: 'Pierna', workout: { name: 'Pierna', description: '', exercises } },
  { id: newId(), type: 'cardio', title: 'Correr', activity: 'Running', cardioText: '5 km' },
]
const weeks = Array.from({ length: 52 }, (_, week) => ({
  weekNumber: week + 1,
  weekDays: Array.from({ length: 7 }, (__, day) => ({ dayNumber: 7 * week + day + 1, dayTasks: dayTasks() })),
}))
await db.programs.insert({
  name: 'Un año', description: 'Entero', weeksCounter: 52, program: { weeks }, owner: trainer.id, team: trainer.id,
  ownerName: 'Laura Vidal', public: false, removed: false, createdAt: now(), updatedAt: now(),
})
tell('a program of 52 full weeks', JSON.stringify(weeks).length / 1000, ' kB')
await trainer.subscribe('allPrograms')
tell('its row in the list', JSON.stringify(trainer.cache.collection('programs').findOne()).length, ' B')

const login = { name: 'korvana-login', value: JSON.stringify(await trainer.signIn(trainer.email, memberPassword)) }
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({
  viewport: { width: 1280, height: 900 },
  storageState: { cookies: [], origins: [{ origin: server.address, localStorage: [login] }] },
})

const waits = { 'opens': [] as number[], 'takes a task': [] as number[], 'saves': [] as number[] }
for (let round = 0; round < 3; round++) {
  await page.goto(`${server.address}/libreria/programas`)
  await page.waitForSelector('.grid-link')
  waits.opens.push(await pressed('.grid-link', '[data-day="364"]'))
  await page.locator('[data-day="1"] .btn').click()
  await page.locator('#newTaskModalProgam h3', { hasText: 'Cardio' }).click()
  waits['takes a task'].push(await pressed('#addCardioBtn', `[data-day="1"] li:nth-child(${round + 3})`))
  waits.saves.push(await pressed('[form=programForm]', '#grid-programs'))
}
for (const [name, times] of Object.entries(waits)) tell(`it ${name}`, median(times), ' ms')

await browser.close()
trainer.close()
await server.close()
rmSync(server.folder, { recursive: true, force: true })

/** From a press to the frame that shows its outcome. */
function pressed(button: string, outcome: string): Promise<number> {
  return page.evaluate(async (wanted) => {
    const start = performance.now()
    document.querySelector<HTMLElement>(wanted.button)!.click()
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector(wanted.outcome))
    await new Promise((resolve) => setTimeout(resolve))
    return performance.now() - start
  }, { button, outcome })
}
