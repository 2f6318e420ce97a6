import type { BrowserContext, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { midnight } from '@/server/demo/days'
import { simple } from '@/server/demo/training/items'
import { startLine } from '../../line'
import { memberPassword } from '../../server/support'
import { crash } from '../gestures'
import { browserTeam, openAs, signIn } from '../support'

const { server, db, owner, newClient, insert } = await browserTeam()

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click()

/** A client whose device has the app, on a line of its own. */
async function training(name: string) {
  const client = await newClient(name, [owner])
  const eventId = await insert('calEvents', {
    clientId: client.id, type: 'workout', title: 'Pierna', date: midnight(0), completed: false,
    workout: { name: 'Pierna', description: '', exercises: [simple('Sentadilla', 2, '10', 60)] },
  })
  await client.call('addMessage', '¿Qué toca hoy?', owner.id)
  const line = await startLine(Number(new URL(server.address).port))
  const address = `http://localhost:${line.port}`
  const page = await openAs(client, { address, path: '/dashboard-cliente', expected: /ERR_|Failed to fetch|CLOS/ })
  await page.getByText('Sentadilla').waitFor()
  await page.goto('/chat')
  await row(page).click()
  await page.getByText('¿Qué toca hoy?').last().waitFor()
  await expect.poll(() => page.evaluate(async () => !!(await caches.match('/dashboard-cliente'))), { timeout: 20_000 })
    .toBe(true)
  await page.waitForTimeout(1500)
  return { client, eventId, line, page, context: page.context() }
}

const row = (page: Page) => page.locator('.chat-list').getByRole('button', { name: 'Laura Gil' })

async function reopen(context: BrowserContext, path: string): Promise<Page> {
  const page = await context.newPage()
  await page.goto(path)
  return page
}

test('a message that was written without a line outlasts its page, and goes out once', async () => {
  const { line, page, context } = await training('Ana')
  await line.cut()
  await page.getByPlaceholder('Escribe aquí...').fill('Llego tarde')
  await page.getByPlaceholder('Escribe aquí...').press('Enter')
  await page.locator('.message', { hasText: 'Llego tarde' }).waitFor()
  await crash(page)

  const again = await reopen(context, '/chat')
  await again.locator('.message', { hasText: 'Llego tarde' }).waitFor()
  const other = await reopen(context, '/dashboard-cliente')
  await other.getByText('Sentadilla').waitFor()

  await line.mend()
  const stored = async () => (await db.messages.find({ content: 'Llego tarde' })).length
  await expect.poll(stored, { timeout: 20_000 }).toBe(1)
  await again.waitForTimeout(3000)
  expect(await stored()).toBe(1)
  expect(await again.locator('.message', { hasText: 'Llego tarde' }).count()).toBe(1)
})

test.each(['cut', 'swallow'] as const)('a workout finished on a line that is %s is stored as it was', async (how) => {
  const { eventId, line, page, context } = await training(`Lía ${how}`)
  await page.goto('/dashboard-cliente')
  await press(page, 'Pierna')
  await press(page, 'Entrenar ya')
  await line[how]()
  await page.click('#save')
  await page.locator('#myModal').getByLabel('Comentarios y notas:').fill('Bien')
  await page.locator('#myModal').getByRole('button', { name: 'Guardar' }).click()
  await page.getByRole('img', { name: 'Completado' }).waitFor()
  await crash(page)

  if (how === 'swallow') await line.cut()
  const again = await reopen(context, '/dashboard-cliente')
  await again.getByRole('img', { name: 'Completado' }).waitFor()
  expect((await db.calEvents.get(eventId))?.completed).toBe(false)
  await line.mend()
  await expect.poll(async () => (await db.calEvents.get(eventId))?.completed, { timeout: 20_000 }).toBe(true)
  await again.getByRole('img', { name: 'Completado' }).waitFor()
})

test('what waits is neither shown nor sent to another account, and goes out when its own is back', async () => {
  const { client, line, page, context } = await training('Eva')
  const other = await newClient('Pau', [owner])
  await line.cut()
  await page.getByPlaceholder('Escribe aquí...').fill('Solo mío')
  await page.getByPlaceholder('Escribe aquí...').press('Enter')
  await page.locator('.message', { hasText: 'Solo mío' }).waitFor()
  await crash(page)
  // Her login ends elsewhere.
  await db.accounts.update(client.accountId, (account) => void (account.logins = []))
  await line.mend()

  const again = await reopen(context, '/dashboard-cliente')
  await signIn(again, other.email, memberPassword)
  await again.getByText('No tienes próximas').waitFor()
  await again.getByRole('link', { name: 'Chat' }).click()
  await row(again).click()
  await again.waitForTimeout(2000)
  expect(await again.getByText('Solo mío').count()).toBe(0)
  expect(await db.messages.find({ content: 'Solo mío' })).toEqual([])

  await again.goto('/opciones-cliente')
  await again.getByRole('button', { name: 'Cerrar sesión' }).click()
  await signIn(again, client.email, memberPassword)
  await expect.poll(async () => (await db.messages.find({ content: 'Solo mío' })).length, { timeout: 20_000 }).toBe(1)
})
