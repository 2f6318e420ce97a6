import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { featuresOf, firstLanding, mostColumns } from '@/both/landing/record'
import { startLine } from '../../line'
import { unique } from '../../server/support'
import { crash, onDevice } from '../gestures'
import { browserTeam, lineFaults, openAs, openPage } from '../support'
import { flawsOf } from '../walk/flaws'

const subdomain = unique('estudio')
const plan = {
  id: 'mensual', name: 'Online', description: '', price: 59, frecuency: '1', stripePlan: '', stripeProduct: '',
  removed: false,
}
const personalData = { name: 'Laura', business: 'Estudio Gil', subdomain }
const { db, owner, open, server } = await browserTeam({
  owner: { personalData, paymentsData: { products: [plan] }, landingInfo: firstLanding(personalData.business) },
})

test('A trainer edits his public page, and a visitor sees it change', async () => {
  const visitor = await open(undefined, `/${subdomain}/landing`, { width: 1280 })
  await visitor.getByRole('heading', { level: 1, name: 'Estudio Gil' }).waitFor()
  const anchors = () => visitor.locator('.topnavbar .nav-link').allInnerTexts()
  expect(await anchors()).toEqual([])

  const page = await open(owner, '/landing-personalizacion', { width: 1280, expected: /No podemos aceptarlo/ })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  await press('Personalizar página')
  await page.fill('#h1', '<b>Fuerte</b>')
  await page.fill('#youtubeURL', 'javascript:alert(1)')
  // This question has no text yet.
  await page.fill('#faq_six_q', '¿Y si llueve?')

  // Created in the page, since passing five megabytes to it takes seconds. A GIF is sent as it is.
  await page.locator('#currentUpload2').evaluate((input: HTMLInputElement) => {
    const chosen = new DataTransfer()
    const dot = Uint8Array.from(atob('R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs='), (each) => each.charCodeAt(0))
    chosen.items.add(new File([dot, new Uint8Array(5_485_761)], 'grande.gif', { type: 'image/gif' }))
    input.files = chosen.files
    input.dispatchEvent(new Event('change'))
  })
  await page.getByText('Error durante la subida: Por favor, sube un archivo de tamaño menor de 5MB').waitFor()
  await press('OK')
  const photo = { name: 'Marta Ruiz.jpg', mimeType: 'image/jpeg' }
  await page.setInputFiles('#currentUpload3', { ...photo, buffer: readFileSync('public/img/tansformation5_2.jpg') })
  await page.locator('#clearTransformation3').waitFor()

  // Neither "Cancelar" nor a change of the record loses what was typed and uploaded.
  await press('Cancelar')
  await db.professionals.update(owner.id, (trainer) => void (trainer.personalData.phone = '600'))
  await press('Personalizar página')

  const write = async (name: string) => {
    await page.selectOption('#plan1', { label: 'Online -- 59€ cada mes' })
    await page.fill('#planName', name)
    await page.fill('#item1', `Chat ${name}`)
    await page.locator('#recommended').setChecked(name === 'Tres')
  }
  for (const name of ['Uno', 'Dos', 'Tres']) {
    await write(name)
    await press('Añadir')
    // The new column is visible above the form in which he has pressed the button.
    const added = page.locator('.price-column', { hasText: name })
    await expect.poll(() => added.evaluate((column) => column.getBoundingClientRect().top)).toBeGreaterThan(0)
  }
  await press('Eliminar')
  await page.getByRole('button', { name: 'Mover después' }).first().dblclick()
  expect(await flawsOf(page)).toEqual([])

  // Neither a refused save nor leaving after it loses anything.
  await page.fill('#h3', 'x'.repeat(30_000))
  await press('Guardar')
  await page.getByText('No podemos aceptarlo así. Revisa si algo es demasiado largo, o recarga la página.').waitFor()
  await page.click('#seePage')
  await press('Seguir editando')
  await page.fill('#h3', '')
  // A column that is filled in but not added is saved too, once it has a plan.
  await page.fill('#planName', 'Cuatro')
  await press('Guardar')
  await press('Seguir editando')
  await write('Cuatro')
  await press('Guardar')

  await visitor.getByRole('heading', { level: 1, name: '<b>Fuerte</b>' }).waitFor()
  await visitor.getByText('¿Y si llueve?').waitFor()
  // On a phone all offers but the recommended one show only their best features. A line without a mark is one of them.
  for (const width of [390, 1280]) {
    await visitor.setViewportSize({ width, height: 844 })
    expect(await visitor.locator('.price-column :is(h3, li):visible').allInnerTexts())
      .toEqual(['Tres', 'Chat Tres', 'Dos', 'Chat Dos', 'Cuatro', 'Chat Cuatro'])
  }
  await visitor.getByAltText('Transformación 3').waitFor()
  expect(await visitor.locator('#transformationsSection img, .video').count()).toBe(1)
  const sent = await visitor.request.get(String(await visitor.getByAltText('Transformación 3').getAttribute('src')))
  expect(sent.headers()['content-disposition']).toBe('inline; filename*=UTF-8\'\'transformacion')

  expect(await anchors()).toEqual(['PLANES Y PRECIOS', 'TRANSFORMACIONES FÍSICAS'])
  await visitor.getByRole('link', { name: 'Privacidad' }).click()
  await visitor.getByRole('heading', { level: 1, name: 'Política de privacidad' }).waitFor()
  expect(await anchors()).toEqual([])
})

test('Cancelled changes ask no question on the way out, and no later save publishes them', async () => {
  const page = await open(owner, '/landing-personalizacion', { width: 1280 })
  const [columns, photo] = [page.locator('#pricingConfiguration .price-column'), page.locator('#clearTransformation5')]
  const shown = async () => [await page.inputValue('#h2'), await columns.count(), await photo.count()]
  await page.click('#editLanding')
  const published = await shown()
  for (const comeBack of [() => page.goBack(), () => page.goto('/landing-personalizacion')]) {
    await page.fill('#h2', 'Mejor no')
    await page.selectOption('#plan1', 'mensual')
    await page.getByRole('button', { name: 'Añadir', exact: true }).click()
    await page.fill('#planName', 'Tampoco')
    await page.setInputFiles('#currentUpload5', 'public/img/tansformation5_2.jpg')
    await photo.waitFor()
    await page.click('#cancel')
    // In the same visit, the editor says that the next save includes the cancelled changes.
    await page.click('#editLanding')
    await page.getByRole('button', { name: 'Empezar de nuevo' }).waitFor()
    await page.click('#cancel')
    await page.getByRole('link', { name: 'Clientes', exact: true }).click()
    await page.waitForURL('**/clientes')
    await expect.poll(() => onDevice(page, 'drafts')).toEqual([])

    await comeBack()
    await page.click('#editLanding')
    expect(await shown()).toEqual(published)
  }
})

test('An unsaved photo is restored after a crash, and leaving the page asks about it', async () => {
  const lost = await open(owner, '/landing-personalizacion', { width: 1280 })
  await lost.click('#editLanding')
  await lost.setInputFiles('#currentUpload5', 'public/img/tansformation5_2.jpg')
  await lost.locator('#clearTransformation5').waitFor()
  await expect.poll(() => onDevice(lost, 'drafts')).toHaveLength(1)
  await crash(lost)

  const page = await lost.context().newPage()
  await page.goto('/landing-personalizacion')
  await page.locator('#clearTransformation5').waitFor()
  await page.getByRole('link', { name: 'Clientes', exact: true }).click()
  await page.getByRole('button', { name: 'Descartar' }).click()
  await page.waitForURL('**/clientes')
})

test('A column that waits for a connection survives a cancel, and the next save', async () => {
  const line = await startLine(Number(new URL(server.address).port))
  const look = { address: `http://localhost:${line.port}`, width: 1280, expected: lineFaults }
  const page = await openAs(owner, { ...look, path: '/landing-personalizacion' })
  await page.click('#editLanding')
  await page.selectOption('#plan1', 'mensual')
  await page.fill('#planName', 'Sin cobertura')
  line.cut()
  await page.click('#saveLanding')
  await page.getByText('1 cambio por enviar').waitFor()
  await page.click('#editLanding')
  await page.click('#cancel')
  await page.click('#editLanding')
  await page.fill('#h3', 'Después')
  await page.click('#saveLanding')
  await page.getByText('2 cambios por enviar').waitFor()
  line.mend()
  const saved = async () => (await db.professionals.get(owner.id, ['landingInfo']))!.landingInfo!
  await expect.poll(saved).toMatchObject({ h3: 'Después' })
  expect((await saved()).pricing).toContainEqual(expect.objectContaining({ name: 'Sin cobertura' }))
})

test('A text that is refused after a cancel returns to its field, and leaving the page asks about it', async () => {
  const line = await startLine(Number(new URL(server.address).port))
  const look = { address: `http://localhost:${line.port}`, expected: lineFaults }
  const page = await openAs(owner, { ...look, path: '/landing-personalizacion', width: 1280 })
  await page.click('#editLanding')
  await page.fill('#h3', 'x'.repeat(30_000))
  line.cut()
  await page.click('#saveLanding')
  await page.getByText('1 cambio por enviar').waitFor()
  await page.click('#editLanding')
  await page.click('#cancel')
  line.mend()
  await page.getByText('está de nuevo en su sitio').waitFor()
  await page.getByRole('link', { name: 'Clientes', exact: true }).click()
  await page.getByRole('button', { name: 'Seguir editando' }).click()
  expect(await page.inputValue('#h3')).toHaveLength(30_000)
})

test('Two devices that edit the page at the same time keep each other\'s changes', async () => {
  const [first, second] = [await open(owner, '/landing-personalizacion'), await open(owner, '/landing-personalizacion')]
  const saved = async () => (await db.professionals.get(owner.id, ['landingInfo']))!.landingInfo!
  const { pricing } = await saved()
  for (const page of [first, second]) await page.click('#editLanding')
  await second.fill('#faq_one_q', 'Del segundo')

  await first.fill('#h2', 'Del primero')
  await first.fill('#faq_one_a', 'Del primero')
  // Choosing a plan to see its price does not add a column.
  await first.selectOption('#plan1', 'mensual')
  await first.click('#saveLanding')
  await second.locator('.second', { hasText: 'Del primero' }).waitFor()
  await second.click('#saveLanding')

  const faq = { one: { q: 'Del segundo', a: 'Del primero' } }
  await expect.poll(saved).toMatchObject({ h2: 'Del primero', faq, pricing })
})

test('A text that another device has changed meanwhile is shown before it is overwritten', async () => {
  const page = await open(owner, '/landing-personalizacion')
  await page.click('#editLanding')
  await page.fill('#h2', 'Mi lema')
  await page.setInputFiles('#currentUpload5', 'public/img/tansformation5_2.jpg')
  await page.locator('#clearTransformation5').waitFor()
  const stored = async () => (await db.professionals.get(owner.id, ['landingInfo']))!.landingInfo!
  const { transformations, ...texts } = await stored()
  const others = { ...texts, h2: 'Otro lema', transformations: { ...transformations, transformation5: 'otra' } }
  await db.professionals.update(owner.id, (trainer) => void (trainer.landingInfo = others))
  await page.getByText('Otro lema').first().waitFor()
  await page.click('#saveLanding')
  const question = await page.getByText('«Otro lema»').innerText()
  expect(question.match(/«[^»]*»/g)).toEqual(['«Otro lema»'])
  await page.getByRole('button', { name: 'Seguir editando' }).click()
  expect(await page.inputValue('#h2')).toBe('Mi lema')
  await page.click('#saveLanding')
  await page.getByRole('button', { name: 'Guardar los míos' }).click()
  await expect.poll(stored).toMatchObject({ h2: 'Mi lema' })
})

test('A trainer is told that another device has taken the room for his new column, and keeps its text', async () => {
  const page = await open(owner, '/landing-personalizacion', { width: 1280 })
  await page.click('#editLanding')
  await page.selectOption('#plan1', 'mensual')
  await page.fill('#planName', 'Mía')
  const others = Array.from({ length: mostColumns }, (_, at) =>
    ({ plan, name: `Otra ${at}`, oldPrice: '', recommended: false, ...featuresOf([]) }))
  await db.professionals.update(owner.id, (trainer) => void (trainer.landingInfo!.pricing = others))
  await page.locator('#pricingConfiguration').getByText('Otra 7').waitFor()
  await page.click('#saveLanding')
  await page.getByText('Ya hay 8 columnas: elimina una para añadirla.').waitFor()
  await page.getByRole('button', { name: 'Seguir editando' }).click()
  await page.getByRole('button', { name: 'Eliminar', exact: true }).first().click()
  await page.click('#saveLanding')
  const names = async () => {
    const { landingInfo } = (await db.professionals.get(owner.id, ['landingInfo']))!
    return (landingInfo!.pricing || []).map(({ name }) => name)
  }
  await expect.poll(names).toEqual([...others.slice(1).map(({ name }) => name), 'Mía'])
  // While there is no room for another column, there is no form for one.
  await page.click('#editLanding')
  expect(await page.locator('#planName').count()).toBe(0)
})

test('The columns lead to the checkout of their plan or product', async () => {
  // With capital letters, as somebody types the address who has read it on the studio's sign.
  const page = await openPage({ path: '/Vidal/Landing/', expected: /404/ })
  await page.locator('footer').getByRole('link', { name: 'Ver planes y precios' }).click()
  await page.waitForURL(/#pricingSection$/)

  // On a phone only the recommended plan shows all that it includes at once. The others show their best features.
  const offer = page.locator('.price-column', { has: page.getByRole('heading', { name: 'Personal' }) })
  const told = () => offer.getByRole('listitem').allInnerTexts()
  const best = [
    'Chat directo con tu entrenadora', 'Revisión mensual por videollamada',
    'Dos días por semana en el estudio de Madrid',
  ]
  await expect.poll(told).toEqual(best)
  await offer.getByRole('button', { name: 'Qué incluye' }).click()
  await expect.poll(told).toEqual(['Plan de entrenamiento a tu medida', 'Pautas de nutrición y recetas', ...best])

  await page.getByRole('link', { name: 'Quiero 3 meses' }).click()
  await page.waitForURL(/\/checkout-form\/vidal\/?\?product=plan2$/)
  await page.getByText('159 € cada 3 meses').waitFor()
  await page.goBack()
  await page.getByRole('link', { name: 'LO QUIERO' }).click()
  await page.waitForURL(/\/checkout-form\/vidal\/?\?addon=[\w-]+$/)
  await page.getByText('Valoración inicial').waitFor()

  const [terms] = await Promise.all([
    page.context().waitForEvent('page'),
    page.getByRole('link', { name: 'términos y condiciones' }).click(),
  ])
  await terms.getByRole('heading', { level: 1, name: 'Términos y condiciones' }).waitFor()
  await terms.close()

  for (const nobody of ['nadie', '%20']) {
    await page.goto(`/${nobody}/landing`)
    await page.getByText('Esta página no existe').waitFor()
  }
})

test('The picture of a video stays until its player has answered', async () => {
  const page = await openPage({ path: '/vidal/landing' })
  const still = page.getByRole('button', { name: 'Reproducir: Video de presentación' })
  await still.waitFor()
  // The video service gets no request before a press.
  const asked = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(asked.filter((address) => address.includes('youtube'))).toEqual([])
  await page.clock.install()

  // The video service cannot be reached in tests.
  const refusal = page.getByText('El video no responde')
  await still.click()
  await page.locator('[aria-busy=true] .spinner-border').waitFor()
  await expect.poll(async () => {
    await page.clock.runFor(1000)
    return refusal.isVisible()
  }).toBe(true)
  expect(await page.locator('iframe').count()).toBe(0)

  const player = '<script>onmessage = ({ source }) => source.postMessage("{}", "*")</script>'
  await page.route(/youtube-nocookie/, (route) => route.fulfill({ contentType: 'text/html', body: player }))
  await still.click()
  await still.waitFor({ state: 'detached' })
  expect(await page.locator('iframe').boundingBox()).toMatchObject({ width: 350 })
  expect(await refusal.count()).toBe(0)
})

test('With letters twice as large, no word of the public page is broken on a phone', async () => {
  const page = await openPage({ path: '/vidal/landing' })
  await page.getByRole('heading', { name: 'Transformaciones físicas' }).waitFor()
  await page.evaluate(() => (document.documentElement.style.fontSize = '200%'))
  const broken = await page.evaluate(() => {
    const texts = document.createTreeWalker(document.querySelector('.landing')!, NodeFilter.SHOW_TEXT)
    const found: string[] = []
    while (texts.nextNode()) {
      const { data } = texts.currentNode as Text
      for (const { 0: word, index } of data.matchAll(/\p{L}+/gu)) {
        const range = new Range()
        range.setStart(texts.currentNode, index)
        range.setEnd(texts.currentNode, index + word.length)
        if (range.getClientRects().length > 1) found.push(word)
      }
    }
    return found
  })
  expect(broken).toEqual([])
})

test.each(['refused', 'unknown'])('Search engines, whose sockets are %s, read the page and its title', async (way) => {
  const page = await openPage({ path: '/login' })
  if (way === 'unknown') await page.addInitScript('delete window.WebSocket')
  else await page.routeWebSocket(/./, (socket) => socket.close())
  await page.goto(new URL('/vidal/landing', page.url()).href)
  await page.getByRole('heading', { name: 'Planes y precios' }).waitFor()
  await page.getByText('59€').first().waitFor()
  expect(await page.title()).toBe('Estudio Vidal - Plataforma de entrenamiento personal')
})
