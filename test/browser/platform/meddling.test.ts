import { expect, it } from 'vitest'
import { oats, writtenPlan } from '../../server/nutrition/writtenPlan'
import { press } from '../gestures'
import { browserTeam } from '../support'

/** Tests the page in browsers that translate it, or block its storage. */

const { db, newClient, open } = await browserTeam()

const translators = ['Chrome translates', 'Safari translates'] as const

it.each(translators)('Where %s a diet, the client sees changed grams at once', async (own) => {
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
    // A text that the page has removed since then must not come back.
    paragraph.firstChild!.remove()
    rest.nodeValue = '20 s'
    return paragraph.textContent
  })
  expect(line).toBe('3 series20 s')
})

it('A visitor can sign up in a browser that blocks cookies, and with them all storage', async () => {
  const page = await open(undefined, '/acceso-usuarios-plataforma', { own: 'keeps nothing' })
  await page.getByLabel('Tu email').fill('iris@example.com')
  await press(page, 'Registrarme')
  await expect.poll(() => page.getByText('La contraseña debe tener al menos seis caracteres').count()).toBe(1)
})
