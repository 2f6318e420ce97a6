import { startBrowser, timeToAnswer } from './browser'
import { median, tell } from './figures'
import { startStudio } from './studio'

/** Measures the time from a key in the exercise search to the server's answer on the screen, among 2,000 exercises. */

const { server, trainer, addExercises, close } = await startStudio()
await addExercises(2000)

const browser = await startBrowser(server)
const page = await browser.newPage('desk', trainer)
await page.goto('/libreria/ejercicios')
await page.waitForSelector('.exercisesCard')

const keys = ['sentadilla', 'press', 'dominadas', 'zancada', 'curl'].flatMap((word) =>
  Array.from(word, (_, index) => word.slice(0, index + 1)))
const outcome = '#exercisesGrid[aria-busy=false] .exercisesCard'
const waits: number[] = []
for (const typed of keys) {
  waits.push(await timeToAnswer(page, { on: '#search', typed, outcome }))
  await page.waitForTimeout(100)
}
tell('a key in the search of 2000 exercises to its result', median(waits), ' ms')
tell('the slowest of those keys', Math.max(...waits), ' ms')

await browser.close()
await close()
