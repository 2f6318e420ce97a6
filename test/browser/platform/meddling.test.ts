import { expect, it } from 'vitest'
import { oats, writtenPlan } from '../../server/nutrition/writtenPlan'
import { press } from '../gestures'
import { browserTeam } from '../support'

/** What browsers and networks do to a page behind its back. */

const { db, newClient, open } = await browserTeam()

const translators = ['Chrome translates', 'Safari translates'] as const

it.each(translators)('Where %s her diet, she reads the grams that change', async (own) => {
  const client = await newClient('Ana', [], { nutrition: { plan: [writtenPlan({}, [oats('50')])] } })
  const page = await open(client, '/nutricion', { own })
  await page.getByRole('button', { name: 'Volumen' }).click()
  await page.locator('.plan-body').getByText('Avena').waitFor()
  await db.clients.update(client.id, ({ nutrition }) => void (nutrition!.plan = [writtenPlan({}, [oats('120')])]))
  await expect.poll(() => page.locator('.plan-body li').innerText()).toMatch(/^120 g\s+Avena$/)
})

it.each(translators)('Where %s a line of several texts, they keep their order when one changes', async (own) => {
  const page = await open(undefined, '/acceso-usuarios-plataforma', { own })
  const line = await page.evaluate(async () => {
    const [paragraph, sets, rest] = [document.createElement('p'), new Text('3 series'), new Text('10 s')]
    paragraph.append('Hoy: ', document.createElement('i'), sets, document.createElement('i'), rest)
    document.body.append(paragraph)
    while (sets.parentNode || rest.parentNode) await new Promise(requestAnimationFrame)
    // What has left the line since stays away.
    paragraph.firstChild!.remove()
    rest.nodeValue = '20 s'
    return paragraph.textContent
  })
  expect(line).toBe('3 series20 s')
})

it('Where the browser blocks cookies, and with them all that it keeps, a visitor can sign up', async () => {
  const page = await open(undefined, '/acceso-usuarios-plataforma', { own: 'keeps nothing' })
  await page.getByLabel('Tu email').fill('iris@example.com')
  await press(page, 'Registrarme')
  await expect.poll(() => page.getByText('La contraseña debe tener al menos seis caracteres').count()).toBe(1)
})
