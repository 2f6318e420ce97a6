import { expect, it } from 'vitest'
import { oats, writtenPlan } from '../../server/nutrition/writtenPlan'
import { press } from '../gestures'
import { browserTeam, lineFaults } from '../support'

/** What browsers and networks do to a page behind its back. */

const { db, newClient, open } = await browserTeam()

/** As Chrome does: elements of its own stand in the place of the texts. */
function translate(): void {
  const walker = document.createTreeWalker(document.querySelector('.plan-body')!, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) {
    const standIn = document.createElement('font')
    standIn.textContent = text.data
    text.replaceWith(standIn)
  }
}

it('Whose browser has translated her diet reads the grams that her trainer changes', async () => {
  const client = await newClient('Ana', [], { nutrition: { plan: [writtenPlan({}, [oats('50')])] } })
  const page = await open(client, '/nutricion')
  await page.getByRole('button', { name: 'Volumen' }).click()
  await page.locator('.plan-body').getByText('Avena').waitFor()
  await page.evaluate(translate)
  await db.clients.update(client.id, ({ nutrition }) => void (nutrition!.plan = [writtenPlan({}, [oats('120')])]))
  await expect.poll(() => page.locator('.plan-body li').innerText()).toMatch(/^120 g\s+Avena$/)
})

it('Where the browser blocks cookies, and with them all that it keeps, a visitor can sign up', async () => {
  const page = await open(undefined, '/login', { expected: /has failed/ })
  await page.context().addInitScript(() => {
    function refuse(): never {
      throw new DOMException('The operation is insecure.', 'SecurityError')
    }
    for (const name of ['localStorage', 'sessionStorage']) Object.defineProperty(window, name, { get: refuse })
    Object.assign(window, { BroadcastChannel: refuse })
    IDBFactory.prototype.open = refuse
  })
  await page.goto('/acceso-usuarios-plataforma')
  await page.getByLabel('Tu email').fill('iris@example.com')
  await press(page, 'Registrarme')
  await expect.poll(() => page.getByText('La contraseña debe tener al menos seis caracteres').count()).toBe(1)
})

it('Whose network refuses the connection is not told to wait for the internet', async () => {
  const page = await open(undefined, '/login', { expected: lineFaults })
  await page.routeWebSocket('**/socket', (socket) => socket.close())
  await page.goto('/acceso-usuarios-plataforma')
  await expect.poll(() => page.getByText('Tu red no deja pasar a Korvana').count()).toBeGreaterThan(0)
})
