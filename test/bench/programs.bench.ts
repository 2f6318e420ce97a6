import type { ProgramTask } from '@/collections/programs'
import { simple } from '@/server/demo/training/items'
import { newId } from '@/server/platform/database/store'
import { catalogue } from '@/server/training/catalogue'
import { startBrowser, timeToAnswer } from './browser'
import { median, tell } from './figures'
import { startStudio } from './studio'

/** Measures the editor with a program of 52 weeks. Every day has a workout of eight exercises, and cardio. */

const { server, db, trainer, authored, close } = await startStudio()

const exercises = catalogue.slice(0, 8).map(({ name, description }) => simple(name, 4, '10 reps', 60, description))
const dayTasks = (): ProgramTask[] => [
  { id: newId(), type: 'workout', title: 'Pierna', workout: { name: 'Pierna', description: '', exercises } },
  { id: newId(), type: 'cardio', title: 'Correr', activity: 'Running', cardioText: '5 km' },
]
const weeks = Array.from({ length: 52 }, (_, week) => ({
  weekNumber: week + 1,
  weekDays: Array.from({ length: 7 }, (__, day) => ({ dayNumber: 7 * week + day + 1, dayTasks: dayTasks() })),
}))
await db.programs.insert({ ...authored, name: 'Un año', description: 'Entero', weeksCounter: 52, program: { weeks } })
tell('a program of 52 full weeks', JSON.stringify(weeks).length / 1000, ' kB')
await trainer.subscribe('allPrograms')
tell('its row in the list', JSON.stringify(trainer.cache.collection('programs').findOne()).length, ' B')

const browser = await startBrowser(server)
const page = await browser.newPage('desk', trainer)
const pressed = (on: string, outcome: string) => timeToAnswer(page, { on, outcome })

const waits = { 'opens': [] as number[], 'takes a task': [] as number[], 'saves': [] as number[] }
for (let round = 0; round < 3; round++) {
  await page.goto('/libreria/programas')
  await page.waitForSelector('.grid-link')
  waits.opens.push(await pressed('.grid-link', '[data-day="364"]'))
  await page.locator('[data-day="1"] .btn').click()
  await page.locator('#newTaskModalProgam h3', { hasText: 'Cardio' }).click()
  waits['takes a task'].push(await pressed('#addCardioBtn', `[data-day="1"] li:nth-child(${round + 3})`))
  waits.saves.push(await pressed('[form=programForm]', '#grid-programs'))
}
for (const [name, times] of Object.entries(waits)) tell(`it ${name}`, median(times), ' ms')

await browser.close()
await close()
