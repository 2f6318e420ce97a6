import { expect, it } from 'vitest'
import { longAgo } from '../../server/team'
import { told } from '../gestures'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, owner, collaborator, insert, open } = await browserTeam({ owner: { clientTags: ['Online', 'Running'] } })

for (let number = 1; number <= 13; number++) {
  await insert('videoSessions', {
    name: `Clase ${number}`, url: '', description: '', tags: [], visibility: -1, owner: owner.id,
    ownerName: 'Laura Gil', team: owner.id, public: false, removed: false, createdAt: longAgo,
  })
}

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
  await told(page, 'Sesión en video creada con éxito')
  expect(await db.videoSessions.findOne({ owner: collaborator.id }))
    .toMatchObject({ name: 'Zumba', tags: ['Baile'], visibility: ['Running'] })
  expect([await cards.count(), await cards.first().innerText()]).toEqual([12, expect.stringContaining('Zumba')])
  await press('Cargar Mas')
  await expect.poll(() => cards.count()).toBe(14)

  // The new name takes it out of the search while its dialog is still open.
  await page.locator('#search').fill('zum')
  await press('Zumba')
  await dialog.locator('#name').fill('Salsa')
  await dialog.getByLabel('Visible para todos').check()
  await press('Guardar')
  await told(page, 'Sesión en video actualizada con éxito')
  await page.locator('#search').fill('sal')
  await cards.getByText('Visible para todos').waitFor()
  await press('Salsa')
  await press('Eliminar')
  await press('Si, eliminar')
  await page.getByText('No hay sesiones que mostrar').waitFor()
})
