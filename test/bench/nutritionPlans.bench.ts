import { rmSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { portionOf } from '@/both/nutrition/planFigures'
import { folded } from '@/both/texts'
import { catalogue } from '@/server/nutrition/catalogue'
import { findChromium } from '../programs'
import { writtenPlan } from '../server/nutrition/writtenPlan'
import { memberPassword, startTestServer, testMember } from '../server/support'
import { median, tell } from './figures'

/** The plan editor: a quantity in a plan of 60 foods, and a key in the picker among 5,000. */

const server = await startTestServer({ page: 'build/page' }, { DATABASE_URL: '' })
const { db } = server.services
const personalData = { name: 'Laura', surname: 'Vidal', phone: '600 123 456' }
const trainer = await testMember(server, 'professional', 'Laura', { personalData })
const { email } = (await db.accounts.get(trainer.accountId))!

await db.food.insertMissing(Array.from({ length: 5000 }, (_, index) => {
  const food = catalogue[index % catalogue.length]!
  return { ...food, _id: `food${index}`, name: `${food.name} ${index}` }
}))
const meals = Array.from({ length: 6 }, (_, mealId) =>
  ({ mealId, mealName: 'Comida', foodInTheMeal: catalogue.slice(10 * mealId, 10 * mealId + 10).map(portionOf) }))
await trainer.call('addNutritionPlanPrivate', writtenPlan({ meals }))

const login = { name: 'korvana-login', value: JSON.stringify(await trainer.signIn(email, memberPassword)) }
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({
  viewport: { width: 1280, height: 900 },
  storageState: { cookies: [], origins: [{ origin: server.address, localStorage: [login] }] },
})
await page.goto(`${server.address}/libreria/nutricion`)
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
    waits.push(await page.evaluate(answered, word.slice(0, letters)))
  }
  const first = await page.locator('#foodList li').first().innerText()
  if (!folded(first).includes(word)) throw new Error(`"${word}" found ${first}`)
}
tell('a key in the picker of 5000 foods to its result', median(waits), ' ms')
tell('the slowest of those keys', Math.max(...waits), ' ms')

await browser.close()
trainer.close()
await server.close()
rmSync(server.folder, { recursive: true, force: true })

/** Until the totals have changed and the page is laid out. */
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

async function answered(text: string): Promise<number> {
  const start = performance.now()
  const field = document.querySelector<HTMLInputElement>('#searchFood')!
  field.value = text
  field.dispatchEvent(new Event('input'))
  do await new Promise(requestAnimationFrame)
  while (!document.querySelector('#foodList[aria-busy=false] .add'))
  // The frame is painted.
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - start
}
