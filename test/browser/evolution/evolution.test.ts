import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import dayjs from 'dayjs'
import type { Page } from 'playwright-core'
import { expect, it, onTestFinished } from 'vitest'
import { bodyWeightId } from '@/both/evolution/metrics'
import { entryDate, measured } from '@/server/demo/evolution/checks'
import { comeBackAt, seeSuccess } from '../gestures'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, collaborator, insert, newClient, open } = await browserTeam()

const weight = { id: bodyWeightId, name: 'Peso corporal', unit: 'kg', current: '70', goal: '65' }
const trainee = (name: string) => newClient(name, [collaborator], { evolution: { metrics: [weight] } })
const evolutionOf = async ({ id }: { id: string }) => (await db.clients.get(id))!.evolution
const press = (page: Page, name: string) => page.getByRole('button', { name }).click()

/**
 * Creates a photo as a phone stores it when held upright, and returns its path. The picture lies on its side, with a
 * note to turn it, and has a grain.
 */
async function uprightPhoto(page: Page, size = 1) {
  const address = await page.evaluate(async (size) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 4 * size, height: 3 * size })
    const context = canvas.getContext('2d')!
    const picture = Object.assign(new Image(), { src: '/img/tansformation5_2.jpg' })
    await picture.decode()
    context.drawImage(picture, 0, 0, canvas.width, canvas.height)
    const pixels = context.getImageData(0, 0, canvas.width, canvas.height)
    const grain = () => 60 * Math.random() - 30
    pixels.data.forEach((value, index) => (pixels.data[index] = index % 4 === 3 ? 255 : value + grain()))
    context.putImageData(pixels, 0, 0)
    return canvas.toDataURL('image/jpeg', 0.95)
  }, size)
  const jpeg = Buffer.from(address.split(',')[1]!, 'base64')
  const turn = Buffer.from('ffe100224578696600004d4d002a00000008000101120003000000010006000000000000', 'hex')
  const folder = mkdtempSync(join(tmpdir(), 'photo-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'yo.jpg')
  writeFileSync(path, Buffer.concat([jpeg.subarray(0, 2), turn, jpeg.subarray(2)]))
  return path
}

it('A client completes his tasks, and measurements and photos that he adds later do not change them', async () => {
  const client = await trainee('Ana')
  // Tomorrow, so that the tasks are not past if midnight passes during the test.
  const date = dayjs().add(1, 'day').startOf('day').toISOString()
  const planned = { clientId: client.id, title: 'Control', date, completed: false }
  const stats = await insert('calEvents', { ...planned, type: 'bodyStats' })
  const photos = await insert('calEvents', { ...planned, type: 'bodyPhoto' })
  const page = await open(client, '/agregar-estadisticas', { expected: /415/ })
  // A draft for another day, which she had begun by herself when the phone closed the app.
  await page.getByLabel('Fecha').fill('2021-03-05')
  await page.goto('/dashboard-cliente')

  await press(page, 'Métricas personales')
  await page.getByLabel('Peso corporal').waitFor()
  expect(await page.getByLabel('Fecha').inputValue()).not.toBe('2021-03-05')
  // A phone reloads a page when it is short of memory, above all for the camera.
  await page.reload()
  await page.getByLabel('Peso corporal').fill('68,4')
  await page.getByLabel('Cintura').fill('ochenta')
  await page.getByText('Derecha').click()
  await page.getByLabel('Biceps der.').fill('30')
  await press(page, 'Guardar')
  // The mistake is on the side of the body that was hidden.
  await page.getByText('Escribe un número').waitFor()
  await page.getByLabel('Cintura').fill('80')
  await page.goBack()
  await press(page, 'Seguir editando')
  await press(page, 'Guardar')
  await page.getByRole('row', { name: 'Peso corporal 68.4 kg 65 kg -3.4 kg' }).waitFor()

  await page.getByRole('link', { name: 'Añadir medidas' }).click()
  await page.getByLabel('Fecha').fill('2021-03-05')
  await page.getByLabel('Peso corporal').fill('750')
  await press(page, 'Guardar')
  await page.getByText('Escribe el peso en kilos').waitFor()
  await page.getByLabel('Peso corporal').fill('75')
  await press(page, 'Guardar')
  await page.getByRole('img', { name: 'Gráfica de Peso corporal: 2 valores' }).waitFor()
  await page.getByRole('cell', { name: '80', exact: true }).click()
  // A change of her record, such as by a chat message, does not change the chart that she has chosen.
  await db.clients.update(client.id, ({ evolution }) => void (evolution.metrics[0]!.goal = '64'))
  await page.getByRole('cell', { name: '64 kg' }).waitFor()
  await page.getByRole('heading', { name: 'Cintura (cm)' }).waitFor()
  expect(await db.calEvents.get(stats)).toMatchObject({ completed: true, result: { waist: '80', rightBiceps: '30' } })

  await page.goto('/dashboard-cliente')
  await press(page, 'Imágenes de progreso')
  await page.locator('#fileInputFront').waitFor({ state: 'attached' })
  await page.reload()
  const photo = await uprightPhoto(page)
  const none = { name: 'yo.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('no es una foto') }
  await page.locator('#fileInputFront').setInputFiles(none)
  await page.getByText('Error durante la subida: No podemos abrir esta foto: o está dañada').waitFor()
  await press(page, 'OK')
  // Saving waits for an upload that has not ended yet.
  const saving = page.getByText('Guardando las fotos').waitFor()
  await page.route('**/files/uploads/*', (route) => saving.then(() => route.continue()))
  await page.locator('#fileInputSide').setInputFiles(photo)
  await press(page, 'Guardar')
  const shown = page.getByRole('img', { name: 'Foto de perfil' })
  const size = () => shown.evaluate((img: HTMLImageElement) => [img.naturalWidth, img.naturalHeight])
  await expect.poll(size).toEqual([3, 4])

  await page.getByRole('link', { name: 'Añadir fotos' }).click()
  await page.getByLabel('Fecha').fill('2021-03-05')
  await page.locator('#fileInputBack').setInputFiles(photo)
  await expect.poll(() => page.getByRole('progressbar').count()).toBe(0)
  await page.goBack()
  await press(page, 'Seguir editando')
  await press(page, 'Guardar')
  await page.getByRole('img', { name: 'Foto de espaldas' }).click()
  await page.getByRole('button', { name: 'Cerrar' }).waitFor()
  // The reloaded page does not know which photo was open.
  await page.reload()
  await page.getByRole('img', { name: 'Foto de espaldas' }).click()
  await press(page, 'Cerrar')
  await press(page, 'Eliminar las fotos del 05 Marzo 2021')
  await press(page, 'Si, eliminar')
  await seeSuccess(page, '¡Eliminadas!')
  const [set, ...others] = (await evolutionOf(client)).photos!
  expect([Object.keys(set!).sort(), others]).toEqual([['date', 'id', 'side'], []])
  expect(await db.calEvents.get(photos)).toMatchObject({ completed: true, photo: set })
})

it('Unsaved measurements and photos survive a reload by the phone, until they are saved or discarded', async () => {
  const client = await trainee('Noa')
  const page = await open(client, '/agregar-estadisticas')
  await page.getByLabel('Fecha').fill('2021-03-05')
  await page.getByLabel('Peso corporal').fill('68,4')
  await page.getByLabel('Cintura').fill('80')
  await page.reload()
  await page.getByLabel('Cuello').fill('35')
  await press(page, 'Guardar')
  await page.getByRole('cell', { name: '68.4 kg' }).waitFor()
  const metrics = { [bodyWeightId]: '68.4' }
  const date = expect.stringMatching('2021-03-05')
  expect((await evolutionOf(client)).checks).toMatchObject([{ date, metrics, waist: '80', neck: '35' }])

  await page.goto('/fotos-progreso')
  const front = page.locator('#frontPhoto')
  const photo = await uprightPhoto(page)
  async function takeFront(): Promise<void> {
    await page.getByRole('link', { name: 'Añadir fotos' }).click()
    await page.locator('#fileInputFront').setInputFiles(photo)
    await expect.poll(() => page.getByRole('progressbar').count()).toBe(0)
    await page.reload()
    await expect.poll(() => front.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(3)
  }
  async function beginAnew(): Promise<void> {
    await page.getByRole('link', { name: 'Añadir fotos' }).click()
    await page.reload()
    await front.waitFor()
    await press(page, 'Guardar')
    await page.getByText('Debes subir al menos una foto').waitFor()
    await page.goBack()
  }

  await takeFront()
  await page.goBack()
  await press(page, 'Descartar')
  await beginAnew()
  await takeFront()
  await page.locator('#fileInputSide').setInputFiles(photo)
  await press(page, 'Guardar')
  await page.getByRole('img', { name: 'Foto de frente' }).waitFor()
  expect(await page.evaluate(() => history.state.back), 'where Back leads').not.toBe('/fotos-progreso')
  expect((await evolutionOf(client)).photos).toMatchObject([{ front: expect.any(String), side: expect.any(String) }])
  await beginAnew()
})

it("A phone's photos arrive at the size that is needed, and ten sets of them weigh less than a megabyte", async () => {
  const client = await trainee('Sol')
  const page = await open(client, '/fotos-progreso')
  const photo = await uprightPhoto(page, 1000)
  expect(statSync(photo).size).toBeGreaterThan(6e6)
  await page.getByRole('link', { name: 'Añadir fotos' }).click()
  for (const view of ['Front', 'Side', 'Back']) await page.locator(`#fileInput${view}`).setInputFiles(photo)
  await press(page, 'Guardar')
  await page.waitForURL('**/fotos-progreso')
  await expect.poll(() => page.getByText('por enviar').count()).toBe(0)

  await page.reload()
  const photos = page.locator('.photo-set img')
  await expect.poll(() => photos.count()).toBe(3)
  const sources = await photos.evaluateAll((all) => all.map((img) => img.getAttribute('src')!))
  const weights = await Promise.all(sources.map(async (src) => (await (await page.request.get(src)).body()).length))
  expect(10 * weights.reduce((sum, each) => sum + each)).toBeLessThan(1e6)
  await photos.first().click()
  const whole = page.getByAltText('Foto de progreso', { exact: true })
  const size = () => whole.evaluate((img: HTMLImageElement) => [img.naturalWidth, img.naturalHeight])
  await expect.poll(size).toEqual([1200, 1600])

  // The photo is deleted elsewhere while it fills the screen, which then shows the photo of another day.
  const { side } = (await evolutionOf(client)).photos![0]!
  await db.clients.update(client.id, ({ evolution }) => {
    evolution.photos = [{ front: side, side: undefined, back: undefined, date: '2026-01-05T00:00:00.000Z' }]
  })
  await expect.poll(() => whole.getAttribute('src')).toContain(side)
  await page.getByText('5 Enero 2026').waitFor()
})

it('A collaborator creates a metric for a client, records it, changes its goal, and removes it', async () => {
  const client = await trainee('Bea')
  const page = await open(collaborator, `/clientes/${client.id}/evolucion`, { width: 1280 })
  async function save(success: string): Promise<void> {
    await press(page, 'Guardar')
    await seeSuccess(page, success)
  }

  await press(page, 'Añadir nueva métrica')
  await page.getByLabel('Nombre').fill('Pulso')
  await page.getByLabel('Unidad de medida').selectOption('Otro')
  await page.getByLabel('Nueva Medida', { exact: true }).fill('ppm')
  await page.getByLabel('Objetivo').fill('60,444')
  await press(page, 'Guardar')
  await page.getByText('Escribe dos decimales como mucho').waitFor()
  await page.getByLabel('Objetivo').fill('60')
  await save('Métrica creada con éxito')

  // First the page stays open overnight, and then the form too.
  const tomorrow = dayjs().add(1, 'day')
  await page.clock.setFixedTime(tomorrow.toDate())
  await press(page, 'Registrar medidas')
  const day = () => page.getByLabel('Fecha').inputValue()
  expect(await day()).toBe(tomorrow.format('YYYY-MM-DD'))
  await comeBackAt(page, tomorrow.add(1, 'day').toDate())
  const next = tomorrow.add(1, 'day').format('YYYY-MM-DD')
  await expect.poll(day).toBe(next)
  // A measurement that has been typed keeps its day.
  await page.getByLabel('Pulso (ppm)').fill('70')
  await comeBackAt(page, tomorrow.add(2, 'day').toDate())
  expect([await day(), await page.getByLabel('Pulso (ppm)').inputValue()]).toEqual([next, '70'])
  await press(page, 'Cerrar')
  await press(page, 'Descartar')

  for (const [day, pulse] of [['2021-03-30', '66'], ['2021-03-01', '72']] as const) {
    await press(page, 'Registrar medidas')
    // The form opens with today's date, also the second time.
    expect(await page.getByLabel('Fecha').inputValue()).toBe(tomorrow.add(2, 'day').format('YYYY-MM-DD'))
    await page.getByLabel('Fecha').fill(day)
    await page.getByLabel('Pulso (ppm)').fill(pulse)
    await expect.poll(() => flawsOf(page)).toEqual([])
    await save('Nuevo registro guardado con éxito')
  }
  await page.getByRole('cell', { name: '72' }).click()
  await page.getByRole('img', { name: 'Gráfica de Pulso: 2 valores' }).waitFor()
  await page.getByText('Pulso actual: 66 ppm').waitFor()
  await press(page, 'Editar')
  await page.getByLabel('Pulso objetivo:').fill('58,5')
  await save('Objetivo actualizado con éxito')
  await page.getByText('Pulso objetivo: 58.5 ppm').waitFor()

  await press(page, 'Borrar para este cliente')
  await press(page, 'Si, eliminar')
  await page.getByText('Peso corporal objetivo: 65 kg').waitFor()
  await press(page, 'Eliminar las medidas del 01/03/2021')
  await press(page, 'Si, eliminar')
  await page.locator('canvas').waitFor({ state: 'detached' })

  await press(page, 'Añadir notas de cliente')
  await page.locator('#clientNotes').getByRole('button', { name: 'Editar' }).click()
  await page.getByLabel('Notas').fill('Va bien')
  await save('Notas actualizadas con éxito')
  expect(await evolutionOf(client)).toMatchObject({ goalText: 'Va bien', metrics: [weight], checks: [{}] })

  // A photo that was discarded with its form is not in the next set.
  await page.getByRole('tab', { name: 'Imágenes del progreso' }).click()
  await press(page, '+ Añadir imágenes')
  await page.locator('#fileInputFront').setInputFiles(await uprightPhoto(page))
  await page.getByRole('progressbar', { name: 'Subiendo' }).waitFor({ state: 'detached' })
  await press(page, 'Cerrar')
  await press(page, 'Descartar')
  await press(page, '+ Añadir imágenes')
  await press(page, 'Guardar')
  await page.getByText('Debes subir al menos una foto').waitFor()
})

it('Trainer and client can both scroll to the oldest of many measurements', async () => {
  const checks = Array.from({ length: 100 }, (_, week) => measured(70, 60, entryDate(-7 * week)))
  const client = await newClient('Eva', [collaborator], { evolution: { metrics: [weight], checks } })

  for (const page of [await open(client, '/metricas'), await open(collaborator, `/clientes/${client.id}/evolucion`)]) {
    const bins = page.locator('[aria-label^="Eliminar las medidas"]')
    const scrolled = () => bins.last().scrollIntoViewIfNeeded().then(() => bins.count())
    await expect.poll(scrolled).toBe(100)
  }
})
