import { expect, it } from 'vitest'
import { longAgo } from '../../server/team'
import { seeSuccess } from '../gestures'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, owner, collaborator, insert, open } = await browserTeam({ owner: { clientTags: ['Online', 'Running'] } })

async function addClasses(name: string, createdAt: string): Promise<void> {
  for (let number = 1; number <= 13; number++) {
    await insert('videoSessions', {
      name: `${name} ${number}`, url: '', description: 'Estira antes', tags: ['baile'], visibility: -1, owner: owner.id,
      ownerName: 'Laura Gil', team: owner.id, public: false, removed: false, createdAt,
    })
  }
}
await addClasses('Clase', longAgo)

it('A collaborator adds a class for some clients to a full page, changes it and deletes it', async () => {
  const page = await open(collaborator, '/libreria/sesiones-en-video', { width: 1280 })
  const cards = page.locator('.videoSessionCard')
  const dialog = page.locator('#viewVideoSessionModal')
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await cards.first().click()
  expect(await dialog.locator('#name').isEditable()).toBe(false)
  await press('Cerrar')

  await press('Añadir sesión')
  await dialog.locator('#name').fill('Zumba')
  await dialog.locator('#url').fill('https://www.youtube.com/watch?list=a&v=aqz-KE_bpKQ')
  await dialog.getByLabel('Visible para los clientes que').check()
  await dialog.locator('#clientTags').fill('nadie')
  await dialog.getByText('No se han encontrado resultados').waitFor()
  await dialog.locator('#clientTags').fill('run')
  await page.keyboard.press('Enter')
  await dialog.locator('#inputTags').fill('Baile')
  expect(await flawsOf(page)).toEqual([])
  await press('Guardar')
  await seeSuccess(page, 'Sesión en video creada con éxito')
  expect(await db.videoSessions.findOne({ owner: collaborator.id }))
    .toMatchObject({ name: 'Zumba', tags: ['Baile'], visibility: ['Running'] })
  expect([await cards.count(), await cards.first().innerText()]).toEqual([12, expect.stringContaining('Zumba')])
  await press('Cargar Mas')
  await expect.poll(() => cards.count()).toBe(14)

  // After one tag others can still be chosen, and tags that differ only in a capital letter are different.
  const tags = page.getByRole('search').getByRole('combobox')
  for (const [tag, count] of [['Baile', 1], ['baile', 14]] as const) {
    await tags.fill(tag)
    await page.keyboard.press('Enter')
    await expect.poll(() => cards.count()).toBe(count)
  }
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Backspace')

  // With its new name the class no longer matches the search, while its dialog is still open.
  await page.locator('#search').fill('zum')
  await press('Zumba')
  await dialog.locator('#name').fill('Salsa')
  await dialog.getByLabel('Visible para todos').check()
  await press('Guardar')
  await seeSuccess(page, 'Sesión en video actualizada con éxito')
  await page.locator('#search').fill('sal')
  await cards.getByText('Visible para todos').waitFor()
  await press('Salsa')
  await press('Eliminar')
  await press('Si, eliminar')
  await page.getByText('No hay sesiones que mostrar').waitFor()
})

it('A class that newer ones push out of the list while it is open keeps its instructions', async () => {
  const page = await open(owner, '/libreria/sesiones-en-video', { width: 1280 })
  await page.routeWebSocket(/socket/, (socket) => {
    const server = socket.connectToServer()
    // The subscription for this class alone is never answered.
    socket.onMessage((message) => void (String(message).includes('videoSessionById') || server.send(message)))
  })
  await page.reload()
  const cards = page.locator('.videoSessionCard')
  await cards.first().click()
  const instructions = page.locator('#formVideoSession #description')
  await instructions.waitFor()
  await addClasses('Nueva', new Date().toISOString())
  await expect.poll(async () => (await cards.allInnerTexts()).join()).not.toContain('Clase')
  expect(await instructions.inputValue()).toBe('Estira antes')
})
