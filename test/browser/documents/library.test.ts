import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, owner, collaborator, client, open, givePhone, pushed } = await browserTeam()

const file = (content: string) => ({ name: 'guía.txt', mimeType: 'text/plain', buffer: Buffer.from(content) })

it('A trainer uploads a document at the third try, changes and deletes it; a colleague only reads it', async () => {
  await givePhone(client, 'marta')
  const page = await open(owner, '/libreria/documentos', { expected: /403/ })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Añadir documento')
  await page.locator('#name').fill('Guía')
  await page.getByLabel('Visible para todos').check()
  await page.getByText('Si', { exact: true }).click()
  await press('Guardar')
  await page.getByText('Selecciona un archivo').waitFor()
  expect(await flawsOf(page)).toEqual([])

  await page.locator('#file').setInputFiles(file(''))
  await press('Guardar')
  await page.getByText('Error durante la subida: El archivo está vacío').waitFor()
  await press('OK')
  await page.route('**/files/uploads/*', (route) => route.fulfill({ status: 403 }))
  await page.locator('#file').setInputFiles(file('Duerme ocho horas'))
  await press('Guardar')
  await press('OK')
  expect(await db.filesForClients.count({ team: owner.id })).toBe(0)
  await page.unrouteAll()
  await press('Guardar')
  await page.getByRole('link', { name: 'Guía' }).click()
  await expect.poll(() => pushed).toMatchObject([[['marta'], { text: 'Guía' }]])

  await page.locator('#description').waitFor()
  const mate = await open(collaborator, new URL(page.url()).pathname, { width: 1280 })
  const [download] = await Promise.all([mate.waitForEvent('download'), mate.getByText('guía.txt').click()])
  expect(download.suggestedFilename()).toBe('guía.txt')
  expect(await mate.getByRole('button', { name: /Guardar|Eliminar/ }).count()).toBe(0)

  // The phone app opens the link in a browser in which nobody is signed in.
  await mate.evaluate(() => Object.assign(window, {
    Capacitor: { isNativePlatform: () => true },
    open: (link: string) => void (document.body.dataset.opened = link),
  }))
  await mate.getByText('guía.txt').click()
  const handedOver = await fetch((await mate.locator('body[data-opened]').getAttribute('data-opened'))!)
  expect(await handedOver.text()).toBe('Duerme ocho horas')

  await page.getByLabel('No visible por defecto').check()
  await page.goBack()
  await press('Seguir editando')
  await press('Guardar')
  await page.getByText('Visibilidad: No visible por defecto').waitFor()
  await page.getByRole('link', { name: 'Guía' }).click()
  await press('Eliminar')
  await press('Si, eliminar')
  await page.getByText('Aún no hay documentos').waitFor()
})

it('A trainer who edits a file after choosing it must choose it again, and may edit it while it is sent', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'korvana-document-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'dieta.txt')
  const page = await open(owner, '/libreria/documentos/new')
  const choose = async () => {
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.locator('#file').click()])
    await chooser.setFiles(path)
  }
  writeFileSync(path, 'Dos huevos')
  await choose()
  await page.locator('#name').fill('Dieta')
  writeFileSync(path, 'Tres huevos')
  await page.getByRole('button', { name: 'Guardar' }).click()
  await page.getByText('El archivo ha cambiado desde que lo elegiste').waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
  await choose()
  await page.route('**/files/uploads/*', (route) => {
    writeFileSync(path, 'Cuatro huevos')
    return route.continue()
  })
  await page.getByRole('button', { name: 'Guardar' }).click()
  await page.getByRole('link', { name: 'Dieta' }).click()
  const sent = await page.getByRole('link', { name: 'dieta.txt' }).getAttribute('href')
  expect(await (await page.request.get(sent!)).text()).toBe('Tres huevos')
})
