import { portionOf } from '@/both/nutrition/planFigures'
import { folded } from '@/both/platform/collation'
import { catalogue } from '@/server/nutrition/catalogue'
import { writtenPlan } from '../server/nutrition/writtenPlan'
import { startBrowser, timeToAnswer } from './browser'
import { median, tell } from './figures'
import { startStudio } from './studio'

/** Measures the plan editor: a changed quantity in a plan of 60 foods, and a key in the search among 5,000 foods. */

const { server, db, trainer, close } = await startStudio()

await db.food.insertMissing(Array.from({ length: 5000 }, (_, index) => {
  const food = catalogue[index % catalogue.length]!
  return { ...food, _id: `food${index}`, name: `${food.name} ${index}` }
}))
const meals = Array.from({ length: 6 }, (_, mealId) =>
  ({ mealId, mealName: 'Comida', foodInTheMeal: catalogue.slice(10 * mealId, 10 * mealId + 10).map(portionOf) }))
await trainer.call('addNutritionPlanPrivate', writtenPlan({ meals }))

const browser = await startBrowser(server)
const page = await browser.newPage('desk', trainer)
await page.goto('/libreria/nutricion')
await page.getByRole('button', { name: 'Volumen', exact: true }).click()
await page.waitForSelector('.food-row')

const weighings: number[] = []
for (let grams = 101; grams <= 130; grams++) {
  await page.waitForTimeout(50)
  weighings.push(await page.evaluate(weighed, grams))
}
tell('a quantity in a plan of 60 foods to its totals', median(weighings), ' ms')
tell('the slowest of those quantities', Math.max(...weighings), ' ms')

await page.getByRole('button', { name: 'Añadir alimentos' }).first().click()
await page.waitForSelector('#foodList .add')
const waits: number[] = []
for (const word of ['platano', 'pollo', 'arroz', 'salmon', 'yogur']) {
  for (let letters = 1; letters <= word.length; letters++) {
    await page.waitForTimeout(100)
    const typed = word.slice(0, letters)
    waits.push(await timeToAnswer(page, { on: '#searchFood', typed, outcome: '#foodList[aria-busy=false] .add' }))
  }
  const first = await page.locator('#foodList li').first().innerText()
  if (!folded(first).includes(word)) throw new Error(`"${word}" found ${first}`)
}
tell('a key in the picker of 5000 foods to its result', median(waits), ' ms')
tell('the slowest of those keys', Math.max(...waits), ' ms')

await browser.close()
await close()

/** Returns the milliseconds until the totals have changed and the page is laid out. */
async function weighed(grams: number): Promise<number> {
  const total = document.querySelector<HTMLElement>('#planEnergy')!
  const field = document.querySelector<HTMLInputElement>('.food-row input')!
  const changed = new Promise((resolve) =>
    new MutationObserver(resolve).observe(total, { subtree: true, childList: true, characterData: true }))
  const start = performance.now()
  field.value = String(grams)
  field.dispatchEvent(new Event('input', { bubbles: true }))
  await changed
  total.getBoundingClientRect()
  return performance.now() - start
}
