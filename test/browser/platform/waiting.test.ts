import { readFileSync } from 'node:fs'
import dayjs from 'dayjs'
import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { notSetUp } from '@/both/payments/texts'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import { simple } from '@/server/demo/training/items'
import { startLine } from '../../line'
import { memberPassword } from '../../server/support'
import { crash, keptDraft, newsOf, onDevice, press } from '../gestures'
import { browserTeam, lineFaults, openAs, openPage, signIn } from '../support'

const { server, db, owner, newClient, insert, open } = await browserTeam()

/** Opens a member's page with a connection that can be cut. */
async function openOnLine(by: typeof owner, options: Omit<Parameters<typeof openAs>[1], 'address'>) {
  const line = await startLine(Number(new URL(server.address).port))
  return { line, page: await openAs(by, { address: `http://localhost:${line.port}`, ...options }) }
}

async function onLine(name: string, path: string) {
  const client = await newClient(name, [owner])
  const expected = /ERR_|fetch|CLOS|507|demasiado largo|Ya existe|No podemos aceptarlo/
  return { client, ...await openOnLine(client, { path, expected, kept: true }) }
}

/** Does a workout of today from the client's agenda, up to the questions at its end. */
async function train(page: Page, clientId: string): Promise<void> {
  const workout = { name: 'Pierna', description: '', exercises: [simple('Sentadilla', 2, '8', 60)] }
  await insert('calEvents', { clientId, type: 'workout', title: 'Pierna', date: now(), removed: false, workout })
  await press(page, 'Pierna')
  await press(page, 'Entrenar ya')
  await press(page, 'Terminar entrenamiento')
}

async function reopen(page: Page, path: string): Promise<Page> {
  const again = await page.context().newPage()
  await again.goto(path)
  return again
}

/** Waits until the login page is preloaded, which is needed to sign out offline. */
const loginIsAhead = (page: Page) => expect.poll(() => page.evaluate(() => {
  const files = [...document.querySelectorAll('link')].map(({ href }) => href).filter((href) => /\/assets\//.test(href))
  const hasCome = (href: string) => performance.getEntriesByName(href).length > 0
  return files.some((href) => href.includes('/login')) && files.every(hasCome)
})).toBe(true)

test.each(['cut', 'blackhole'] as const)('A client can go on after saving an activity offline (%s)', async (how) => {
  const { client, line, page } = await onLine(`Ana ${how}`, '/dashboard-cliente')
  await page.getByLabel('Registrar actividad física').click()
  await page.getByLabel('Título').fill('Pádel')
  await page.getByLabel('Fecha').fill(dayjs().add(1, 'day').format('YYYY-MM-DD'))
  await keptDraft(page, 'Pádel')
  const [draft] = await onDevice(page, 'drafts')
  line[how]()
  await press(page, 'Guardar')
  await page.getByText('está a salvo en este dispositivo').waitFor({ timeout: 4000 })
  expect(await page.getByText('con éxito').count()).toBe(0)
  await page.waitForURL('**/dashboard-cliente')
  await page.getByRole('button', { name: 'Pádel' }).waitFor()
  await page.getByText('1 cambio por enviar').waitFor()
  expect(await page.evaluate(() => document.body.inert)).toBe(false)
  // Restores the draft, as if the page had ended right after the press and before deleting it.
  await page.evaluate(([key, value]) => new Promise((resolve) => {
    indexedDB.open('korvana').addEventListener('success', function () {
      const writing = this.result.transaction('drafts', 'readwrite')
      writing.objectStore('drafts').put(value, key)
      writing.addEventListener('complete', resolve)
    })
  }), draft!)
  await crash(page)

  line.mend()
  const again = await reopen(page, '/dashboard-cliente')
  // His trainer is told too, and only once.
  await expect.poll(() => db.recentTasks.find({ clientId: client.id }))
    .toMatchObject([{ text: 'Pádel' }])
  expect(await db.calEvents.find({ clientId: client.id })).toMatchObject([{ title: 'Pádel', completed: true }])
  await expect.poll(() => onDevice(again, 'drafts')).toEqual([])
})

test('Offline a client can open the activity that she has just recorded, and delete it', async () => {
  const { client, line, page } = await onLine('Mía', '/dashboard-cliente')
  await page.getByLabel('Registrar actividad física').click()
  await page.getByLabel('Título').fill('Yoga')
  await page.getByLabel('Comentarios').fill('En el parque')
  await page.getByLabel('Fecha').fill(dayjs().format('YYYY-MM-DD'))
  // The screen that shows an activity is preloaded: its script and its style.
  const filesOfScreen = () => page.evaluate(async () => {
    const kept = await Promise.all((await caches.keys()).map(async (name) => (await caches.open(name)).keys()))
    return kept.flat().filter(({ url }) => url.includes('/viewCustomEventClient-')).length
  })
  await expect.poll(filesOfScreen).toBe(2)
  line.cut()
  await press(page, 'Guardar')
  await page.getByRole('button', { name: 'Yoga' }).click()
  await page.getByText('En el parque').waitFor()
  await press(page, 'Eliminar')
  await press(page, 'Si, eliminar')
  await page.waitForURL('**/dashboard-cliente')
  await page.getByText('2 cambios por enviar').waitFor()
  expect(await page.getByRole('button', { name: 'Yoga' }).count()).toBe(0)
  line.mend()
  await expect.poll(() => db.calEvents.find({ clientId: client.id })).toMatchObject([{ title: 'Yoga', removed: true }])
})

test('A form that is answered offline is not asked for again', async () => {
  const { client, line, page } = await onLine('Ada', '/dashboard-cliente')
  const questions = [{ question: '¿Duermes bien?' }]
  await owner.call('sendInitialForm', client.id, { name: 'Descanso', questions })
  await press(page, 'Completar')
  await page.getByRole('textbox').fill('Regular')
  line.cut()
  await press(page, 'Guardar')
  await press(page, 'Si, enviar')
  await page.waitForURL('**/dashboard-cliente')
  await page.getByText('1 cambio por enviar').waitFor()
  expect(await page.getByText('Tienes pendiente').count()).toBe(0)
  // A message stays while the pointer is on it, but not once it is no longer true.
  const news = page.getByText('está a salvo en este dispositivo')
  await news.hover()
  line.mend()
  await expect.poll(async () => (await db.clients.get(client.id))!.personalData.initialForm)
    .toEqual([{ question: '¿Duermes bien?', answer: 'Regular' }])
  await news.waitFor({ state: 'detached' })
})

test('On a device that can store nothing the app works, and does not say that changes are safe', async () => {
  const client = await newClient('Noa', [owner])
  const line = await startLine(Number(new URL(server.address).port))
  const expected = /ERR_|fetch|CLOS|database has failed/
  const page = await openPage({ address: `http://localhost:${line.port}`, path: '/login-clientes', expected })
  await page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('Refused', 'SecurityError')
    }
    IDBFactory.prototype.open = refuse
    Object.defineProperty(window, 'localStorage', { get: refuse })
  })
  await page.reload()
  await signIn(page, client.email, memberPassword)
  await page.getByLabel('Registrar actividad física').click()
  await page.getByLabel('Título').fill('Remo')
  await page.getByLabel('Fecha').fill('2026-01-10')
  line.cut()
  await press(page, 'Guardar')
  await page.getByText('1 cambio por enviar').waitFor()
  await page.waitForTimeout(1000)
  expect(await page.getByText('está a salvo').count()).toBe(0)
  line.mend()
  await page.getByText('con éxito').waitFor()
  expect(await db.calEvents.find({ clientId: client.id })).toMatchObject([{ title: 'Remo' }])

  await train(page, client.id)
  line.cut()
  await page.getByText('este dispositivo no puede guardar tus series').waitFor()
})

const photo = readFileSync('server/demo/pictures/marta.jpg')
const pixel = Buffer.from('R0lGODlhAQABAIAAAP///wAAACwAAAAAAQABAAACAkQBADs=', 'base64')
const otherPhoto = readFileSync('server/demo/pictures/laura.jpg')
/** Chooses a photo. The page scales it down if it looks like one from a phone, and otherwise sends it as it is. */
const choose = (page: Page, view: string, buffer: Buffer, mimeType = 'image/jpeg') =>
  page.locator(`#fileInput${view}`).setInputFiles({ name: 'yo', mimeType, buffer })
/** A picture that browsers can show, but the server refuses. */
const bitmap = Buffer.from(`424d3a0000000000000036000000280000000100000001000000010018${'00'.repeat(29)}`, 'hex')
const widthOf = (page: Page, name: string) =>
  page.getByRole('img', { name }).evaluate((img: HTMLImageElement) => img.naturalWidth)
const photosOf = async ({ id }: { id: string }) => (await db.clients.get(id))!.evolution.photos ?? []

test.each([
  ['at the next opening', false],
  ['from a tab that has stayed open', true],
])('Progress photos taken offline show at once, and arrive %s, once', async (_, staysOpen) => {
  const { client, line, page } = await onLine('Noa', '/fotos-progreso')
  const other = staysOpen && await reopen(page, '/fotos-progreso')
  await page.bringToFront()
  await page.getByRole('link', { name: 'Añadir fotos' }).click()
  await page.locator('#savePhotos').waitFor()
  line.cut()
  await choose(page, 'Front', photo)
  await choose(page, 'Back', bitmap, 'image/gif')
  await press(page, 'Guardar')
  await page.waitForURL('**/fotos-progreso', { timeout: 5000 })
  await expect.poll(() => widthOf(page, 'Foto de frente')).toBeGreaterThan(0)
  await page.getByText('3 cambios por enviar').waitFor()
  await crash(page)
  await owner.subscribe('clientBodyPhotos', client.id)

  line.mend()
  const again = other || await reopen(page, '/fotos-progreso')
  await again.getByText('No se ha podido subir una foto: La foto debe ser una imagen').waitFor()
  const [set, ...others] = await photosOf(client)
  expect([set, others]).toEqual([expect.objectContaining({ front: expect.any(String) }), []])
  // The trainer's open page gets the photo too.
  await expect.poll(() => owner.cache.collection('Images').get(set!.front!)?.size).toBe(photo.length)
  await expect.poll(() => again.getByText('por enviar').count()).toBe(0)
  await again.reload()
  expect(await widthOf(again, 'Foto de frente')).toBeGreaterThan(0)
  expect(await db.Images.count({ 'meta.clientId': client.id })).toBe(1)
})

test('A change that may have crashed two tabs is not sent by the third, but at the next opening', async () => {
  const { client, line, page } = await onLine('Zoe', '/dashboard-cliente')
  const others = [await reopen(page, '/opciones-cliente'), await reopen(page, '/opciones-cliente')]
  await page.bringToFront()
  await page.getByLabel('Registrar actividad física').click()
  await page.getByLabel('Título').fill('Remo')
  await page.getByLabel('Fecha').fill(dayjs().add(1, 'day').format('YYYY-MM-DD'))
  line.blackhole()
  await press(page, 'Guardar')
  const locksIn = (tab: Page) => tab.evaluate(async () =>
    Object.values(await navigator.locks.query()).flat().length)
  // The page has its own lock, and both other tabs wait for it. Otherwise none would notice the crash.
  await expect.poll(() => locksIn(page)).toBe(3)
  await expect.poll(() => onDevice(page, 'calls')).toHaveLength(1)
  await crash(page)
  await Promise.race(others.map((other) => other.getByText('1 cambio por enviar').waitFor()))
  const [second, third] = await others[0]!.getByText('por enviar').count() ? others : others.toReversed()
  await crash(second!)
  // The third tab has noticed the end of the second, and waits for no lock any more.
  await expect.poll(() => locksIn(third!)).toBe(0)
  line.mend()
  await reopen(third!, '/dashboard-cliente')
  await expect.poll(() => db.calEvents.find({ clientId: client.id })).toMatchObject([{ title: 'Remo' }])
})

test('Photos that are saved on a slow connection arrive, even if the page is closed at once', async () => {
  const { client, page } = await onLine('Gil', '/agregar-fotos')
  await page.route('**/files/uploads/*', () => {})
  await choose(page, 'Front', photo)
  await press(page, 'Guardar')
  await expect.poll(() => onDevice(page, 'files')).toHaveLength(1)
  await page.goto('about:blank')
  await reopen(page, '/fotos-progreso')
  await expect.poll(() => photosOf(client)).toMatchObject([{ front: expect.any(String) }])
})

test('A photo that has waited for the connection in an open form arrives without a message', async () => {
  const { line, page } = await onLine('Eva', '/fotos-progreso')
  await page.getByRole('link', { name: 'Añadir fotos' }).click()
  await page.locator('#savePhotos').waitFor()
  line.cut()
  await choose(page, 'Front', photo)
  await page.getByText('por enviar').waitFor()
  line.mend()
  await page.getByText('por enviar').waitFor({ state: 'detached' })
  expect(await page.getByRole('progressbar').count()).toBe(0)
})

test('A photo for which the server has no room waits until there is some, and its owner is told once', async () => {
  const { client, page } = await onLine('Ona', '/agregar-fotos')
  await page.clock.install()
  let tries = 0
  const refuse = (route: Route) => {
    tries++
    return route.fulfill({ status: 507 })
  }
  await page.route('**/files/uploads/*', refuse)
  await choose(page, 'Front', photo)
  await press(page, 'Guardar')
  const news = page.getByText('El servidor no tiene sitio para tu foto ahora mismo')
  let seen = ''
  await expect.poll(async () => {
    await page.clock.runFor(2000)
    seen += await news.count()
    return tries
  }).toBeGreaterThan(25)
  expect(seen).toMatch(/^0*1+0*$/)
  await page.unroute('**/files/uploads/*', refuse)
  await expect.poll(async () => {
    await page.clock.runFor(5000)
    return db.Images.count({ 'meta.clientId': client.id })
  }).toBe(1)
  expect(await photosOf(client)).toMatchObject([{ front: expect.any(String) }])
})

test('A page that cannot load the library for uploads asks for a reload, and the photo arrives after it', async () => {
  const client = await newClient('Alba', [owner])
  const page = await open(client, '/agregar-fotos', { expected: /404|ERR_|fetch/ })
  const library = '**/assets/browser-*.js'
  await page.route(library, (route) => route.fulfill({ status: 404 }))
  await choose(page, 'Front', photo)
  await page.getByText('Recárgala para subir archivos').waitFor()
  await press(page, 'Guardar')
  await page.waitForURL('**/fotos-progreso')
  await page.unroute(library)
  await page.reload()
  await expect.poll(() => db.Images.count({ 'meta.clientId': client.id })).toBe(1)
  expect(await photosOf(client)).toMatchObject([{ front: expect.any(String) }])
})

test('A saved change is reported as saved, even if photos of another one are still uploading', async () => {
  const { page } = await onLine('Iris', '/agregar-fotos')
  await page.route('**/files/uploads/*', () => {})
  await choose(page, 'Front', photo)
  await press(page, 'Guardar')
  await page.getByText('está a salvo en este dispositivo').waitFor()
  await press(page, 'Volver')
  await page.getByRole('link', { name: 'Agenda' }).click()
  await page.getByLabel('Registrar actividad física').click()
  await page.getByLabel('Título').fill('Pádel')
  await page.getByLabel('Fecha').fill(dayjs().format('YYYY-MM-DD'))
  await press(page, 'Guardar')
  await page.getByText('con éxito').waitFor()
  await page.getByText('1 cambio por enviar').waitFor()
})

test('A workout that could not be saved does not show the progress bar of its photo again', async () => {
  const { client, line, page } = await onLine('Ian', '/dashboard-cliente')
  await train(page, client.id)
  const comments = page.getByLabel('Comentarios y notas')
  await comments.evaluate((field) => field.removeAttribute('maxlength'))
  await comments.fill(tooLong)
  const buffer = Buffer.concat([photo, Buffer.alloc(1_500_000)])
  await page.getByLabel('Añadir foto').setInputFiles({ name: 'yo', mimeType: 'image/gif', buffer })
  line.slow(20, 400_000)
  await press(page, 'Guardar')
  await page.getByText('No podemos aceptarlo así').waitFor()
  await page.getByText('por enviar').waitFor({ state: 'detached' })
  expect(await page.getByRole('progressbar').count()).toBe(0)
})

test('An interrupted upload continues at the chunk where it stopped, even in two tabs at once', async () => {
  const { client, line, page } = await onLine('Sol', '/fotos-progreso')
  const blocks = Buffer.from(Array.from({ length: 2_500_000 }, (_, index) => (index % 250 ? index % 251 : 249)))
  const large = Buffer.concat([pixel.subarray(0, -2), blocks, pixel.subarray(-2)])
  await page.getByRole('link', { name: 'Añadir fotos' }).click()
  await page.locator('#savePhotos').waitFor()
  line.slow(20, 500_000)
  const piece = page.waitForResponse((answer) => answer.request().method() === 'PATCH')
  await choose(page, 'Side', large, 'image/gif')
  await piece
  await press(page, 'Guardar')
  await page.waitForURL('**/fotos-progreso')
  line.cut()
  await crash(page)

  line.mend()
  const next = page.context().waitForEvent('request', (request) => request.method() === 'PATCH')
  const [again] = await Promise.all([reopen(page, '/fotos-progreso'), reopen(page, '/fotos-progreso')])
  expect(Number((await next).headers()['upload-offset'])).toBeGreaterThanOrEqual(1_000_000)
  const [set] = await photosOf(client)
  await expect.poll(() => db.Images.get(set!.side!)).toBeTruthy()
  await expect.poll(() => again.getByText('por enviar').count()).toBe(0)
  expect(await again.getByText('No se ha podido').count()).toBe(0)
  const stored = await (await again.request.get(`/files/Images/${set!.side}`)).body()
  expect(stored.equals(large)).toBe(true)
})

test('A new profile photo is safe once it is saved, and others see the old one until it has arrived', async () => {
  const { line, page } = await onLine('Luz', '/opciones-cliente')
  const own = page.getByRole('link', { name: /Luz/i })
  const trainer = await openAs(owner, { address: server.address, path: '/clientes', width: 1280 })
  const sizeSeen = async () => {
    const src = await trainer.getByRole('row', { name: /Luz/i }).locator('img').first().getAttribute('src')
    return (await (await trainer.request.get(src!.replace('small', ''))).body()).length
  }
  const change = async (buffer: Buffer, meanwhile = async () => {}) => {
    const file = { name: 'yo.jpg', mimeType: 'image/jpeg', buffer }
    await page.getByLabel('Seleccionar foto de perfil').setInputFiles(file)
    await press(page, 'Actualizar perfil')
    await meanwhile()
    await newsOf(page, 'actualizado con éxito').waitFor()
  }
  await own.click()
  await page.getByLabel('teléfono').fill('600')
  await change(photo)
  await expect.poll(sizeSeen).toBe(photo.length)

  await page.route('**/files/uploads/*', () => {})
  line.cut()
  await page.getByText('Reconectando').waitFor()
  // A large photo takes a moment to be scaled down before it can be sent.
  await page.evaluate(() => {
    const { prototype } = HTMLImageElement
    const { decode } = prototype
    prototype.decode = async function () {
      await new Promise((resolve) => addEventListener('decode', resolve, { once: true }))
      return decode.call(this)
    }
  })
  await change(otherPhoto, async () => {
    await press(page, 'Volver')
    await press(page, 'Seguir editando')
    await page.evaluate(() => dispatchEvent(new Event('decode')))
  })
  await press(page, 'Volver')
  await own.locator('img[src^="blob:"]').waitFor()
  line.mend()
  await trainer.locator('img[src*="?before"]').waitFor()
  expect(await sizeSeen()).toBe(photo.length)
  await page.reload()
  await page.getByText('1 cambio por enviar').waitFor()
  expect(await page.locator('img[src^="blob:"]').count()).toBe(1)
  await crash(page)

  await reopen(page, '/opciones-cliente')
  await expect.poll(sizeSeen).toBe(otherPhoto.length)
})

test.each([
  ['logo', '/editar-perfil-profesional', '#fileInputLogo', (trainer?: Professional) =>
    trainer?.personalData.images?.logoId],
  ['landingPhoto', '/landing-personalizacion', '#currentUpload1', (trainer?: Professional) =>
    trainer?.landingInfo?.transformations?.transformation1],
] as const)('A %s shows at once offline, and arrives at the next opening', async (type, path, input, named) => {
  const line = await startLine(Number(new URL(server.address).port))
  const page = await openAs(owner, { address: `http://localhost:${line.port}`, path, expected: lineFaults })
  if (path.startsWith('/landing')) await press(page, 'Personalizar página')
  await page.locator(input).waitFor({ state: 'attached' })
  line.cut()
  await page.locator(input).setInputFiles({ name: 'a.jpg', mimeType: 'image/jpeg', buffer: photo })
  await page.locator('form', { has: page.locator(input) }).getByRole('button', { name: 'Guardar' }).click()
  await page.getByText('2 cambios por enviar').waitFor()
  await page.locator('img[src^="blob:"]:visible').first().waitFor()
  await crash(page)

  line.mend()
  await reopen(page, '/clientes')
  const saved = async () => db.Images.get(named(await db.professionals.get(owner.id)) ?? '')
  await expect.poll(saved).toMatchObject({ size: photo.length, meta: { type } })
})

test('A client who signs out, even by a link, is asked about unsent photos first, and then loses them', async () => {
  const { page } = await onLine('Mar', '/agregar-fotos')
  const left = async () => (await onDevice(page, 'files')).length
  await page.route('**/files/uploads/*', () => {})
  await choose(page, 'Front', photo)
  await page.getByText('1 cambio por enviar').waitFor()
  await page.goto('/checkout-form/laura/?product=mensual')
  await press(page, 'Descartar')
  await page.getByText('Las fotos que faltan por subir se perderán').waitFor()
  await press(page, 'No cerrar')
  await page.waitForURL('**/dashboard-cliente')
  await page.goto('/opciones-cliente')
  await page.getByText('1 cambio por enviar').waitFor()
  expect(await left()).toBe(1)
  await press(page, 'Cerrar sesión')
  await press(page, 'Descartar')
  await page.getByText('Las fotos que faltan por subir se perderán').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cerrar sesión' }).click()
  await page.getByLabel('Contraseña', { exact: true }).waitFor()
  await expect.poll(left).toBe(0)
  expect(await page.getByText('por enviar').count()).toBe(0)
})

test('Photos that were lost by a sign-out leave no empty set for the trainer', async () => {
  const { client, line, page } = await onLine('Iris', '/opciones-cliente')
  await page.getByRole('button', { name: 'Cerrar sesión' }).waitFor()
  await loginIsAhead(page)
  await page.getByRole('link', { name: 'Métricas' }).click()
  await page.locator('a[href="/fotos-progreso"]').click()
  await page.getByRole('link', { name: 'Añadir fotos' }).click()
  await page.locator('#savePhotos').waitFor()
  const logins = async () => (await db.accounts.get(client.accountId))!.logins.length
  const before = await logins()
  line.cut()
  await choose(page, 'Front', photo)
  await press(page, 'Guardar')
  await page.getByText('2 cambios por enviar').waitFor()
  await press(page, 'Volver')
  await page.getByRole('link', { name: 'Más' }).click()
  await press(page, 'Cerrar sesión')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cerrar sesión' }).click()
  await page.getByLabel('Contraseña', { exact: true }).waitFor()
  line.mend()
  // Remaining calls are sent before the login ends.
  await expect.poll(logins).toBe(before - 1)
  expect([await photosOf(client), await onDevice(page, 'calls')]).toEqual([[], []])
})

test('An offline sign-out leaves nothing to sign in with, and ends the login once there is a connection', async () => {
  const { client, line, page } = await onLine('Olga', '/opciones-cliente')
  await page.getByRole('button', { name: 'Cerrar sesión' }).waitFor()
  await loginIsAhead(page)
  const stored = () => page.evaluate(() => JSON.stringify(localStorage))
  const [, token = 'none'] = /token[\\":]+([\w-]+)/.exec(await stored()) ?? []
  const logins = async () => (await db.accounts.get(client.accountId))!.logins.length
  const before = await logins()
  line.cut()
  await press(page, 'Cerrar sesión')
  await page.getByLabel('Contraseña', { exact: true }).waitFor()
  await expect.poll(stored).toContain('hash')
  expect(await stored()).not.toContain(token)
  line.mend()
  await expect.poll(logins).toBe(before - 1)
  await expect.poll(stored).not.toContain('hash')
})

test('An unsent photo survives the end of its login, and another user of the device, and is sent later', async () => {
  const { client, line, page } = await onLine('Gala', '/fotos-progreso')
  const other = await newClient('Pau', [owner])
  await page.getByRole('link', { name: 'Añadir fotos' }).click()
  await page.locator('#savePhotos').waitFor()
  line.cut()
  await choose(page, 'Front', photo)
  await press(page, 'Guardar')
  await page.getByText('2 cambios por enviar').waitFor()
  await db.accounts.update(client.accountId, (account) => void (account.logins = []))
  line.mend()

  await signIn(page, other.email, memberPassword)
  // The path only, since the address of the login page contains this one too.
  await page.waitForURL(({ pathname }) => pathname === '/fotos-progreso')
  await page.goto('/opciones-cliente')
  await press(page, 'Cerrar sesión')
  await signIn(page, client.email, memberPassword)
  await expect.poll(async () => (await photosOf(client))[0]?.front).toBeTruthy()
  const [set] = await photosOf(client)
  await expect.poll(() => db.Images.get(set!.front!)).toMatchObject({ size: photo.length })
})

const tooLong = 'a'.repeat(10_001)
// A page may crash before the device has stored that the field is empty.
test.each([
  ['an empty field', ''],
  ['the message still in its field', tooLong],
])('A message that is refused after its page has crashed with %s is restored once', async (_, left) => {
  const { line, page } = await onLine('Eva', '/chat')
  const field = (on: Page) => on.getByPlaceholder('Escribe aquí...')
  await field(page).waitFor()
  line.cut()
  await field(page).fill(tooLong)
  await field(page).press('Enter')
  await page.getByText('1 cambio por enviar').waitFor()
  await field(page).fill(left)
  await crash(page)

  line.mend()
  const again = await reopen(page, '/chat')
  await again.getByText('No hemos podido guardar tu mensaje: El mensaje es demasiado largo').waitFor()
  expect(await field(again).inputValue()).toHaveLength(tooLong.length)
})

test('Signing out offline clears the device at once, and sends pending calls before the login ends', async () => {
  const { client, line, page } = await onLine('Lía', '/chat')
  await page.getByPlaceholder('Escribe aquí...').waitFor()
  await page.goto('/opciones-cliente')
  await page.getByRole('button', { name: 'Cerrar sesión' }).waitFor()
  await loginIsAhead(page)
  await page.getByRole('link', { name: 'Chat' }).click()
  const logins = async () => (await db.accounts.get(client.accountId))!.logins.length
  const before = await logins()
  line.cut()
  await page.getByPlaceholder('Escribe aquí...').fill('Me voy')
  await page.getByPlaceholder('Escribe aquí...').press('Enter')
  await page.getByText('1 cambio por enviar').waitFor()
  await page.getByPlaceholder('Escribe aquí...').fill('Y otra cosa')
  await press(page, 'Volver a los chats')
  await page.goBack()
  await press(page, 'Cerrar sesión')
  await page.getByText('Lo que has cambiado en tu mensaje').waitFor()
  await press(page, 'Descartar')
  await page.getByText(/Tienes 1 cambio por enviar.*Hasta entonces tu acceso queda guardado/).waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cerrar sesión' }).click()
  await page.getByLabel('Contraseña', { exact: true }).waitFor()
  expect(await page.evaluate(() => localStorage.getItem('korvana-login'))).toBeNull()
  await expect.poll(() => onDevice(page, 'feeds')).toEqual([])
  await expect.poll(() => page.evaluate(() => caches.keys())).toEqual([])
  await crash(page)

  line.mend()
  const again = await reopen(page, '/login-clientes')
  await expect.poll(() => db.messages.find({ 'from._id': client.id }))
    .toMatchObject([{ content: 'Me voy' }])
  await expect.poll(logins).toBe(before - 1)
  await again.getByLabel('Contraseña', { exact: true }).waitFor()
})

test('Archiving a paying client is refused offline, and does not block the page if the connection breaks', async () => {
  const subscriptionData = { status: 'active', stripeSubscription: 'sub_1', current_period_end: now() }
  await newClient('Pía', [owner], { subscriptionData })
  const expected = /pagos|conexión|ERR_|fetch|WebSocket/
  const { line, page } = await openOnLine(owner, { path: '/clientes', width: 1280, expected })
  const question = page.getByRole('alertdialog')
  await page.getByRole('button', { name: /Acciones: Pía/i }).click()
  await page.getByRole('menuitem', { name: 'Archivar' }).click()
  line.cut()
  await page.getByText('Reconectando').waitFor()
  await press(page, 'Sí, archivar')
  await page.getByText('Inténtalo otra vez en cuanto vuelva').waitFor()
  line.mend()
  await page.getByText('Reconectando').waitFor({ state: 'detached' })
  expect(await page.getByText(notSetUp).count()).toBe(0)
  line.blackhole()
  await press(page, 'Sí, archivar')
  await question.waitFor({ state: 'hidden' })
  await page.getByText('te diremos si se ha hecho').waitFor()
  await page.getByRole('tab', { name: /Archivados/ }).click()
  line.mend()
  await page.getByText(notSetUp).waitFor()
})

test('A workout that cannot be opened offline shows a message, and does not open by itself later', async () => {
  const whose = { owner: owner.id, ownerName: 'Laura Gil', team: owner.id, public: false, removed: false }
  await insert('workouts', { ...whose, name: 'Base', description: '', exercises: [], createdAt: now() })
  const { line, page } = await openOnLine(owner, { path: '/libreria/workouts', expected: lineFaults })
  const edit = async () => {
    await press(page, 'Acciones: Base')
    await page.getByRole('menuitem', { name: 'Editar' }).click()
  }
  await page.getByRole('button', { name: 'Acciones: Base' }).waitFor()
  line.cut()
  await page.getByText('Reconectando').waitFor()
  await edit()
  await page.getByText('Podrás abrirlo en cuanto vuelva').waitFor()
  line.mend()
  await page.getByText('Reconectando').waitFor({ state: 'detached' })
  expect(await page.locator('#nameWorkout').count()).toBe(0)
  await edit()
  await page.locator('#nameWorkout').waitFor()
})

test.each([
  { what: 'ejercicios', path: '/libreria/ejercicios', list: '#exercisesGrid', presses: [] },
  { what: 'alimentos', path: '/libreria/nutricion', list: '#foodList', presses: ['+ Crear nuevo', 'Añadir alimentos'] },
])('A new search for $what shows that it is loading, and not the result of the one before', async (library) => {
  const { line, page } = await openOnLine(owner, { path: library.path, expected: lineFaults })
  for (const name of library.presses) await press(page, name)
  const search = page.getByPlaceholder(`Busca ${library.what} por nombre`)
  const list = page.locator(library.list)
  const nothing = page.getByText(`No hay ${library.what} que mostrar`)
  await search.fill('xqx')
  await nothing.waitFor()
  line.slow(3000, Infinity)
  await search.fill('qxq')
  await list.getByLabel('Cargando').waitFor()
  expect(await nothing.count()).toBe(0)
  await nothing.waitFor()
  line.cut()
  await search.fill('xxq')
  await list.getByText('Sin conexión').waitFor()
})

test('A new email address that waits for the connection can be neither cancelled nor corrected', async () => {
  const { client, line, page } = await onLine('Zoe', '/opciones-cliente')
  await page.getByRole('link', { name: /Zoe/i }).click()
  await page.getByLabel('Sección').selectOption('Cuenta y contraseña')
  await press(page, 'Cambiar email')
  await page.locator('#inputEmailBox').fill(`nueva.${client.email}`)
  await page.locator('#emailPassword').fill(memberPassword)
  line.cut()
  await press(page, 'Confirmar')
  await page.getByText('por enviar').waitFor()
  expect(await page.getByRole('button', { name: 'Cancelar' }).isDisabled()).toBe(true)
  const sent = page.locator('form', { has: page.locator('#inputEmailBox') })
  expect(await sent.evaluate((form: HTMLElement) => form.inert)).toBe(true)
  line.mend()
  await page.getByText('Email actualizado').waitFor()

  // An address that is in use is refused once, however long that takes.
  await press(page, 'Cambiar email')
  await page.locator('#inputEmailBox').fill(owner.email)
  await page.locator('#emailPassword').fill(memberPassword)
  line.slow(3000, Infinity)
  await press(page, 'Confirmar')
  await page.getByText('Ya existe una cuenta con este email.').first().waitFor()
  await page.waitForTimeout(3500)
  expect(await page.getByText('Ya existe una cuenta con este email.').count()).toBe(1)
  await expect.poll(() => sent.evaluate((form) => form.contains(document.activeElement))).toBe(true)
})

test('A slow connection shows that the next screen is loading, and a dead one that the page cannot open', async () => {
  const page = await open(owner, '/clientes', { width: 1280, expected: /ERR_FAILED/, moving: true })
  let arrive = () => {}
  const arrival = new Promise<void>((resolve) => (arrive = resolve))
  await page.route('**/*.js', async (route) => {
    await arrival
    await route.continue()
  })
  await page.getByRole('link', { name: 'Equipo' }).click()
  await page.getByRole('progressbar', { name: 'Cargando' }).waitFor()
  expect(await page.locator('.headerNavbar [aria-current]').textContent()).toBe('Equipo')
  arrive()
  await page.waitForURL('**/equipo')
  await page.getByRole('progressbar', { name: 'Cargando' }).waitFor({ state: 'detached' })

  await page.route('**/*.js', (route) => route.abort())
  await page.reload()
  const again = page.getByRole('link', { name: 'Volver a intentarlo' })
  expect(await again.count()).toBe(0)
  await page.evaluate(() => document.getAnimations().forEach((waiting) => waiting.effect?.updateTiming({ delay: 0 })))
  await page.unroute('**/*.js')
  await again.click()
  await page.getByRole('link', { name: 'Equipo' }).waitFor()
  expect(await again.count()).toBe(0)
})
