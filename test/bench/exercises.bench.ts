import { rmSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { now } from '@/collections/types'
import { catalogue } from '@/server/training/catalogue'
import { findChromium } from '../programs'
import { memberPassword, startTestServer, testMember } from '../server/support'
import { median, tell } from './figures'

/** From a key in the exercise search to the server's answer on the screen, among 2,000 exercises. */

const server = await startTestServer({ page: 'build/page' }, { DATABASE_URL: '' })
const { db } = server.services
const personalData = { name: 'Laura', surname: 'Vidal', phone: '600 123 456' }
const trainer = await testMember(server, 'professional', 'Laura', { personalData })
const { email } = (await db.accounts.get(trainer.accountId))!
for (let index = 0; index < 2000; index++) {
  const { name, tags, description } = catalogue[index % catalogue.length]!
  await db.exercises.insert({
    name: `${name} ${index}`, tags, description, url: false, images: false, owner: trainer.id, team: trainer.id,
    ownerName: 'Laura Vidal', public: false, removed: false, createdAt: now(), updatedAt: now(),
  })
}

const login = { name: 'korvana-login', value: JSON.stringify(await trainer.signIn(email, memberPassword)) }
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({
  viewport: { width: 1280, height: 900 },
  storageState: { cookies: [], origins: [{ origin: server.address, localStorage: [login] }] },
})
await page.goto(`${server.address}/libreria/ejercicios`)
await page.waitForSelector('.exercisesCard')

const keys = ['sentadilla', 'press', 'dominadas', 'zancada', 'curl'].flatMap((word) =>
  Array.from(word, (_, index) => word.slice(0, index + 1)))
const waits: number[] = []
for (const text of keys) {
  waits.push(await page.evaluate(answered, text))
  await page.waitForTimeout(100)
}
tell('a key in the search of 2000 exercises to its result', median(waits), ' ms')
tell('the slowest of those keys', Math.max(...waits), ' ms')

await browser.close()
trainer.close()
await server.close()
rmSync(server.folder, { recursive: true, force: true })

async function answered(text: string): Promise<number> {
  const start = performance.now()
  const field = document.querySelector<HTMLInputElement>('#search')!
  field.value = text
  field.dispatchEvent(new Event('input'))
  do await new Promise(requestAnimationFrame)
  while (!document.querySelector('#exercisesGrid[aria-busy=false] .exercisesCard'))
  // The frame is painted.
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - start
}
