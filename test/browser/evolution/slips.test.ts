import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { bodyWeightId } from '@/both/evolution/metrics'
import { startLine } from '../../line'
import { onDevice, press } from '../gestures'
import { browserTeam, openAs } from '../support'

const { server, db, owner, newClient } = await browserTeam()

const weight = { id: bodyWeightId, name: 'Peso corporal', unit: 'kg', current: '70' }
const photo = { name: 'yo.jpg', mimeType: 'image/jpeg', buffer: readFileSync('server/demo/pictures/marta.jpg') }

async function weigh(page: Page, kilograms: string): Promise<void> {
  await page.getByRole('link', { name: 'Añadir medidas' }).click()
  await page.getByLabel('Peso corporal').fill(kilograms)
  await press(page, 'Guardar')
  await page.getByRole('cell', { name: kilograms, exact: true }).waitFor()
}

async function photograph(page: Page, view: string): Promise<void> {
  await page.getByRole('link', { name: 'Añadir fotos' }).click()
  await page.locator(`#fileInput${view}`).setInputFiles(photo)
  await press(page, 'Guardar')
  await page.getByRole('button', { name: /Eliminar las fotos/ }).waitFor()
}

async function remove(page: Page, what: RegExp): Promise<void> {
  await page.getByRole('button', { name: what }).click()
  await press(page, 'Si, eliminar')
  await expect.poll(() => page.getByRole('button', { name: what }).count()).toBe(0)
}

test('An entry that a client makes offline and deletes again stays deleted, in her other tab too', async () => {
  const client = await newClient('Sol', [owner], { evolution: { metrics: [weight] } })
  const line = await startLine(Number(new URL(server.address).port))
  const address = `http://localhost:${line.port}`
  const page = await openAs(client, { address, path: '/fotos-progreso', expected: /ERR_|fetch|CLOS/, kept: true })
  const isKept = () => page.evaluate(async () => !!(await caches.match('/dashboard-cliente')))
  await expect.poll(isKept).toBe(true)
  const other = await page.context().newPage()
  await other.goto('/fotos-progreso')
  await other.getByText('añadir tus primeras fotos').waitFor()

  line.cut()
  await photograph(page, 'Front')
  await remove(page, /Eliminar las fotos/)
  await photograph(page, 'Side')
  await press(page, 'Volver')
  await weigh(page, '86')
  await remove(page, /Eliminar las medidas/)
  await weigh(page, '68')

  line.mend()
  await expect.poll(() => page.getByText('por enviar').count()).toBe(0)
  await other.getByRole('img', { name: 'Foto de perfil' }).waitFor()
  expect(await other.getByRole('button', { name: /Eliminar las fotos/ }).count()).toBe(1)
  expect(await page.getByRole('button', { name: /Eliminar las medidas/ }).count()).toBe(1)
  expect((await db.clients.get(client.id))!.evolution).toMatchObject({
    metrics: [{ current: '68' }],
    checks: [{ metrics: { [bodyWeightId]: '68' } }],
    photos: [{ side: expect.any(String) }],
  })
})

test.each([
  ['photos', '/agregar-fotos', (page: Page) => page.locator('#fileInputFront').setInputFiles(photo)],
  ['checks', '/agregar-estadisticas', (page: Page) => page.getByLabel('Peso corporal').fill('68')],
] as const)('%s that are sent twice, because the next screen cannot be loaded, are stored once', async (...row) => {
  const [list, path, enter] = row
  const client = await newClient('Mar', [owner], { evolution: { metrics: [weight] } })
  const line = await startLine(Number(new URL(server.address).port))
  // Her device has not stored the app yet.
  const look = { address: `http://localhost:${line.port}`, path, expected: /ERR_|fetch|CLOS|preload/ }
  const page = await openAs(client, look)
  await page.getByRole('button', { name: 'Guardar' }).waitFor()
  line.cut()
  await enter(page)
  await press(page, 'Guardar')
  await page.getByText('Podrás abrir esta pantalla').waitFor()
  await press(page, 'Guardar')

  line.mend()
  await expect.poll(() => onDevice(page, 'calls')).toEqual([])
  expect((await db.clients.get(client.id))!.evolution[list]).toHaveLength(1)
})
