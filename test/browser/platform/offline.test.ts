import type { BrowserContext, Locator, Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Refusal } from '@/both/platform/caller'
import { midnight } from '@/server/demo/days'
import { storePicture } from '@/server/demo/files'
import { simple } from '@/server/demo/training/items'
import { Conduct } from '@/server/platform/limits/conduct'
import { startLine } from '../../line'
import { memberPassword } from '../../server/support'
import { crash, onDevice, press } from '../gestures'
import { browserTeam, lineFaults, openAs, openPage, signIn } from '../support'

const { server, db, owner, newClient, insert } = await browserTeam()

/** Opens the page of a client whose device has stored the app, with a connection that can be cut. */
async function training(name: string) {
  const client = await newClient(name, [owner])
  const eventId = await insert('calEvents', {
    clientId: client.id, type: 'workout', title: 'Pierna', date: midnight(0), completed: false, removed: false,
    workout: { name: 'Pierna', description: '', exercises: [simple('Sentadilla', 2, '10', 60)] },
  })
  await client.call('addMessage', '¿Qué toca hoy?', owner.id)
  const line = await startLine(Number(new URL(server.address).port))
  const address = `http://localhost:${line.port}`
  const page = await openAs(client, { address, path: '/dashboard-cliente', expected: lineFaults, kept: true })
  await page.getByText('Sentadilla').waitFor()
  await page.goto('/chat')
  await page.getByText('¿Qué toca hoy?').last().waitFor()
  await expect.poll(() => page.evaluate(async () => !!(await caches.match('/dashboard-cliente'))))
    .toBe(true)
  await page.waitForTimeout(1500)
  return { client, eventId, line, page, context: page.context() }
}

async function reopen(context: BrowserContext, path: string): Promise<Page> {
  const page = await context.newPage()
  await page.goto(path)
  return page
}

test('A message that was written offline survives a crash of the page, and is sent once', async () => {
  const { line, page, context } = await training('Ana')
  line.cut()
  await page.getByPlaceholder('Escribe aquí...').fill('Llego tarde')
  await page.getByPlaceholder('Escribe aquí...').press('Enter')
  await page.locator('.message', { hasText: 'Llego tarde' }).waitFor()
  await crash(page)

  const again = await reopen(context, '/chat')
  await again.locator('.message', { hasText: 'Llego tarde' }).waitFor()
  const other = await reopen(context, '/dashboard-cliente')
  await other.getByText('Sentadilla').waitFor()

  line.mend()
  const stored = async () => (await db.messages.find({ content: 'Llego tarde' })).length
  await expect.poll(stored).toBe(1)
  await again.waitForTimeout(3000)
  expect(await stored()).toBe(1)
  expect(await again.locator('.message', { hasText: 'Llego tarde' }).count()).toBe(1)
})

test.each(['cut', 'blackhole'] as const)('A workout finished offline (%s) shows as done and is stored', async (how) => {
  const { eventId, line, page, context } = await training(`Lía ${how}`)
  await page.goto('/dashboard-cliente')
  await press(page, 'Pierna')
  await press(page, 'Entrenar ya')
  line[how]()
  await page.click('#save')
  await page.locator('#myModal').getByLabel('Comentarios y notas:').fill('Bien')
  await page.locator('#myModal').getByRole('button', { name: 'Guardar' }).click()
  await page.getByRole('img', { name: 'Completado' }).waitFor()
  await crash(page)

  if (how === 'blackhole') line.cut()
  const again = await reopen(context, '/dashboard-cliente')
  await again.getByRole('img', { name: 'Completado' }).waitFor()
  expect((await db.calEvents.get(eventId))?.completed).toBe(false)
  line.mend()
  await expect.poll(async () => (await db.calEvents.get(eventId))?.completed).toBe(true)
  await again.getByRole('img', { name: 'Completado' }).waitFor()
})

test('Measurements that were entered offline show when the next page opens directly at her progress', async () => {
  const { client, line, page, context } = await training('Pía')
  await insert('calEvents', {
    clientId: client.id, type: 'bodyStats', title: 'Métricas', date: midnight(0), completed: false, removed: false,
  })
  await page.goto('/dashboard-cliente')
  await press(page, 'Métricas personales')
  await page.getByLabel('Cuello').fill('36,5')
  line.cut()
  await press(page, 'Guardar')
  await page.waitForURL('**/metricas')
  // Photos are added afterwards, on a page that has loaded little else about her.
  await page.goto('/agregar-fotos')
  await page.locator('#fileInputFront').setInputFiles('server/demo/pictures/marta.jpg')
  await press(page, 'Guardar')
  await page.waitForURL('**/fotos-progreso')
  await crash(page)

  const again = await reopen(context, '/metricas')
  await again.getByRole('cell', { name: '36.5' }).waitFor()
  line.mend()
  const { evolution } = (await db.clients.get(client.id))!
  expect(evolution.checks).toBeUndefined()
  await expect.poll(async () => (await db.clients.get(client.id))!.evolution.checks)
    .toMatchObject([{ neck: '36.5' }])
})

test('An unsent message is neither shown to nor sent by another account, but waits for its owner', async () => {
  const { client, line, page, context } = await training('Eva')
  const other = await newClient('Pau', [owner])
  line.cut()
  await page.getByPlaceholder('Escribe aquí...').fill('Solo mío')
  await page.getByPlaceholder('Escribe aquí...').press('Enter')
  await page.locator('.message', { hasText: 'Solo mío' }).waitFor()
  await crash(page)
  // Her login is ended elsewhere.
  await db.accounts.update(client.accountId, (account) => void (account.logins = []))
  line.mend()

  const again = await reopen(context, '/dashboard-cliente')
  await signIn(again, other.email, memberPassword)
  await again.getByText('No tienes próximas').waitFor()
  await again.getByRole('link', { name: 'Chat' }).click()
  await again.getByPlaceholder('Escribe aquí...').waitFor()
  await again.waitForTimeout(2000)
  expect(await again.getByText('Solo mío').count()).toBe(0)
  expect(await db.messages.find({ content: 'Solo mío' })).toEqual([])

  await again.goto('/opciones-cliente')
  await again.getByRole('button', { name: 'Cerrar sesión' }).click()
  await signIn(again, client.email, memberPassword)
  await expect.poll(async () => (await db.messages.find({ content: 'Solo mío' })).length).toBe(1)
})

test('A client without stored tasks reads that none are planned only once the server has said so', async () => {
  const { line, context } = await training('Olga')
  line.cut()
  const page = await context.newPage()
  await page.clock.setFixedTime(midnight(31))
  await page.goto('/dashboard-cliente')
  await page.getByText('Este dispositivo no tiene guardada ninguna tarea próxima').waitFor()
  line.mend()
  await page.getByText('No tienes próximas planificaciones').waitFor()
})

/** Returns all documents that the device has stored, as one text. */
const feedsOf = async (page: Page) => JSON.stringify(await onDevice(page, 'feeds'))

const cachesOf = (page: Page) => page.evaluate(() => caches.keys())

async function expectDrawn(photo: Locator): Promise<void> {
  await photo.scrollIntoViewIfNeeded()
  await expect.poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
}

test('A client\'s app opens offline after her first visit, and after later ones with what is new', async () => {
  const createdAt = midnight(-1)
  const pictureOf = (name: string, type: 'exercisePhoto' | 'recipePhoto') =>
    storePicture(server.services, name, { type, team: owner.id, professionalId: owner.id, createdAt })
  const squat = await pictureOf('tortitas.jpg', 'exercisePhoto')
  const dish = await pictureOf('tortitas.jpg', 'recipePhoto')
  const authored = { team: owner.id, professionalId: owner.id, tags: [], description: '', createdAt }
  const images = [squat, 'korvana-zancada-end']
  const exerciseId = await insert('exercises', { ...authored, name: 'Zancada', url: false, images })
  await insert('recipes', { ...authored, name: 'Gazpacho', url: false, images: [dish] })
  const plan = { _id: 'plan', name: 'Semana ligera', description: '', meals: [] }
  const client = await newClient('Rosa', [owner], { nutrition: { plan: [plan] } })
  const eventId = await insert('calEvents', {
    clientId: client.id, type: 'workout', title: 'Fuerza', date: midnight(2), completed: false, removed: false,
    createdAt,
    workout: { name: 'Fuerza', description: '', exercises: [{ ...simple('Zancada', 2, '10', 60), exerciseId }] },
  })
  const front = await storePicture(server.services, 'progress/marta-1-front.jpg', {
    type: 'bodyPhoto', team: owner.id, professionalId: owner.id, clientId: client.id, createdAt,
  })
  const photos = [{ id: 'set', date: createdAt, front }]
  await db.clients.update(client.id, ({ evolution }) => void Object.assign(evolution, { photos }))
  await owner.call('addMessage', 'Bienvenida', client.id, 'clients')

  // If one subscription is refused, the others are stored all the same.
  const refusing = vi.spyOn(Conduct.prototype, 'check').mockImplementation((name) => {
    if (name === 'allVoiceNotes') throw new Refusal('Hoy no.')
  })
  onTestFinished(() => refusing.mockRestore())

  const line = await startLine(Number(new URL(server.address).port))
  const address = `http://localhost:${line.port}`
  const first = await openPage({ address, path: '/login-clientes', expected: lineFaults, kept: true })
  await signIn(first, client.email, memberPassword)
  const isKept = (path: string) =>
    first.evaluate(async (each) => !!(await caches.match(each, { ignoreVary: true })), path)
  const drawings = ['exercises/korvana-zancada-end', 'objects/card', 'meals/plate', 'sunlight']
    .map((name) => `/img/${name}.webp`)
  const pictures = [...drawings, ...[squat, dish, `${front}?small`].map((id) => `/files/Images/${id}`)]
  for (const path of ['/dashboard-cliente', ...pictures]) {
    await expect.poll(() => isKept(path), { message: path }).toBe(true)
  }

  // Her trainer adds an exercise to the workout while she has the app open.
  const drawn = ['korvana-plancha-start']
  const added = await insert('exercises', { ...authored, name: 'Plancha', url: false, images: drawn })
  await db.calEvents.update(eventId, (event) =>
    'workout' in event && void event.workout.exercises.push({ ...simple('Plancha', 2, '10', 60), exerciseId: added }))
  await expect.poll(() => isKept('/img/exercises/korvana-plancha-start.webp')).toBe(true)

  async function withoutLine(look: (page: Page) => Promise<void>): Promise<void> {
    line.cut()
    const page = await reopen(first.context(), '/')
    await look(page)
    await crash(page)
    line.mend()
  }
  const read = (planName: string, message: string) => async (page: Page) => {
    await page.getByText('Zancada').waitFor()
    await page.goto('/nutricion')
    await page.getByText(planName).click()
    await page.getByRole('heading', { name: planName }).waitFor()
    await page.goto('/recetario')
    await page.getByText('Gazpacho').waitFor()
    await page.goto('/fotos-progreso')
    const front = page.getByRole('img', { name: 'Foto de frente' })
    await expectDrawn(front)
    await front.click()
    await expectDrawn(page.getByRole('img', { name: 'Foto de progreso' }))
    await page.goto('/chat')
    await page.locator('.message', { hasText: message }).waitFor()
    await page.goto('/reserva-sesiones')
    await page.getByText('Esta pantalla necesita internet').waitFor()
    await page.getByRole('link', { name: 'Agenda' }).click()
    await page.getByText('Zancada').waitFor()
  }
  await crash(first)
  await withoutLine(read('Semana ligera', 'Bienvenida'))

  await db.clients.update(client.id, (record) => void (record.nutrition!.plan![0]!.name = 'Semana fuerte'))
  await owner.call('addMessage', 'Sube el peso', client.id, 'clients')
  const later = await reopen(first.context(), '/dashboard-cliente')
  // Waits for the message itself, since her list of chats has its text earlier.
  for (const news of ['Semana fuerte', '"content":"Sube el peso"']) {
    await expect.poll(() => feedsOf(later)).toContain(news)
  }
  await crash(later)
  await withoutLine(read('Semana fuerte', 'Sube el peso'))
  await withoutLine(async (page) => {
    await press(page, 'Fuerza')
    await press(page, 'Entrenar ya')
    await expectDrawn(page.getByRole('img', { name: 'Foto 1' }))
  })
})

test('Nothing about a client stays on the device after her login, and nothing of a trainer is stored', async () => {
  const { page, line } = await training('Nora')
  expect(await feedsOf(page)).toContain('Sentadilla')
  // Her login has ended by the next opening, and the server says so before the device has told whose it was.
  await page.evaluate(() => localStorage.removeItem('korvana-login'))
  await page.context().clearCookies()
  await page.goto('/login-clientes')
  await expect.poll(() => feedsOf(page)).toBe('[]')
  await expect.poll(() => cachesOf(page)).toEqual([])

  await signIn(page, owner.email, memberPassword)
  await page.waitForURL(/\/clientes$/)
  await page.goto('/chat')
  await page.getByText('¿Qué toca hoy?').first().waitFor()
  await page.waitForTimeout(4000)
  expect(await feedsOf(page)).toBe('[]')
  expect(await cachesOf(page)).toEqual([])

  line.cut()
  for (const path of ['/', '/clientes']) {
    await page.goto(path)
    await page.getByText('Korvana necesita internet').waitFor()
  }
  const again = page.waitForRequest((request) => request.isNavigationRequest())
  await page.getByRole('link', { name: 'Volver a intentarlo' }).click()
  await again
  await page.getByText('Korvana necesita internet').waitFor()
  line.mend()
  await page.getByText('Nora Gil').waitFor()
})

/** Returns for each version on the device whether it is complete, including one that is being loaded. */
const wholeVersions = (page: Page) => page.evaluate(async () => {
  const names = (await caches.keys()).filter((each) => each.startsWith('version'))
  return Promise.all(names.map(async (name) => !!await (await caches.open(name)).match('/dashboard-cliente')))
})

/** Makes the device's version an older one, which was last known to be the newest `days` days ago. */
const makeOlder = (page: Page, days: number) => page.evaluate(async (since) => {
  const name = (await caches.keys()).findLast((each) => each.startsWith('version'))!
  const version = await caches.open(name)
  const kept = (await version.match('/dashboard-cliente'))!
  const headers = new Headers(kept.headers)
  headers.set('date', new Date(Date.now() - since * 86_400_000).toUTCString())
  const text = (await kept.text()).replace('<html', '<html data-older')
  await version.put('/dashboard-cliente', new Response(text, { headers }))
}, days)

test('An update shows at the next opening, at once after a week, and while the page is hidden', async () => {
  const { line, page } = await training('Inés')
  const isOlder = () => page.evaluate(() => 'older' in document.documentElement.dataset)
  const openAgain = async () => {
    await page.goto('/dashboard-cliente')
    await page.getByText('Sentadilla').waitFor()
    return isOlder()
  }
  await makeOlder(page, 8)
  line.cut()
  expect(await openAgain(), 'offline').toBe(true)
  line.mend()
  expect(await openAgain(), 'after a week').toBe(false)

  await expect.poll(() => wholeVersions(page)).toEqual([true, true])
  await makeOlder(page, 1)
  expect(await openAgain(), 'a day later').toBe(true)
  await page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { get: () => true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await expect.poll(isOlder).toBe(false)
  await page.getByText('Sentadilla').waitFor()
})
