import type { Locator, Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { memberPassword, startTestServer, testMember, unique } from '../../server/support'
import { button, path } from '../gestures'
import { openAs, openPage, signIn } from '../support'

const server = await startTestServer({ page: 'build/page' })
afterAll(() => server.close())

const newTrainer = () => testMember(server, 'professional', 'Vera', {
  personalData: { name: 'Vera', surname: 'Gil', phone: '600', subdomain: unique('vera').toLowerCase() },
})

/** Opens the home page of a trainer with one active client, and with archived ones from "Ana 00" on. */
async function openHome(width: number, archived = 3, height = 640): Promise<Page> {
  const owner = await newTrainer()
  for (let index = 0; index <= archived; index++) {
    await server.services.db.clients.insert({
      userId: unique('ana'), createdAt: '2026-01-01T00:00:00.000Z', evolution: {},
      personalData: { name: 'Ana', surname: String(index).padStart(2, '0'), email: `${unique('a')}@example.com` },
      subscriptionData: {
        status: 'activeGuest', professionalId: owner.id, collaboratorId: [owner.id], archived: index < archived,
        compliance: { day: 0, week: 0, month: 0 },
      },
    } as never)
  }
  const expected = /ERR_INTERNET_DISCONNECTED|Archiva primero/
  return openAs(owner, { address: server.address, path: '/home-profesional', width, height, expected, moving: true })
}

async function openList(width: number, archived?: number, height?: number): Promise<Page> {
  const page = await openHome(width, archived, height)
  await page.locator('a[href="/clientes"]:visible').first().click()
  await tab(page).waitFor()
  return page
}

const tab = (page: Page) => page.getByRole('tab', { name: 'Archivados' })
const back = (page: Page) => page.evaluate(() => history.back())
const holdsFocus = (place: Locator) => place.evaluate((element) => element.contains(document.activeElement))

/** True if a finger would hit the element at both ends, without any scrolling. */
const canBePressed = (target: Locator) =>
  target.evaluate((element) => {
    const { left, right, top, height } = element.getBoundingClientRect()
    return [left + 12, right - 12].every((x) => element.contains(document.elementFromPoint(x, top + height / 2)))
  })

it('A dialog takes the focus, keeps it in both directions, and gives it back', async () => {
  const page = await openList(1280)
  const opener = button(page, '+ Añadir nuevo cliente')
  await opener.press('Enter')
  const dialog = page.getByRole('dialog')
  await expect.poll(() => holdsFocus(dialog.getByLabel('Correo electrónico'))).toBe(true)

  for (const key of ['Tab', 'Shift+Tab']) {
    for (let presses = 0; presses < 10; presses++) {
      await page.keyboard.press(key)
      expect(await holdsFocus(dialog.locator('.modal-content')), `${key} ${presses}`).toBe(true)
    }
  }
  expect(await page.locator('main').evaluate((main) => main.closest('[inert]') !== null)).toBe(true)

  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'hidden' })
  await expect.poll(() => holdsFocus(opener)).toBe(true)
})

it('On a small phone the main button of a dialog and of a wizard is in sight', async () => {
  const page = await openList(360, 1, 480)
  await button(page, 'Añadir nuevo cliente').click()
  await expect.poll(() => canBePressed(button(page, 'Confirmar'))).toBe(true)
  expect(await canBePressed(page.getByLabel('Correo electrónico')), 'it begins at its top').toBe(true)
  expect(await page.getByRole('dialog').evaluate((dialog) => dialog.scrollHeight)).toBeGreaterThan(600)

  const newcomer = await testMember(server, 'professional', 'Noa', { personalData: { name: 'Noa', surname: 'Gil' } })
  const look = { address: server.address, path: '/completar-perfil-profesional', width: 360, height: 400, moving: true }
  const wizard = await openAs(newcomer, look)
  await expect.poll(() => canBePressed(button(wizard, 'Continuar'))).toBe(true)
  expect(await wizard.evaluate(() => document.documentElement.scrollHeight)).toBeGreaterThan(500)
})

it('Back closes a menu, a question or a dialog, and only then leaves the screen', async () => {
  const page = await openList(390)
  await tab(page).click()

  async function backCloses(layer: Locator): Promise<void> {
    await layer.waitFor()
    const before = path(page)
    await back(page)
    await layer.waitFor({ state: 'hidden' })
    await expect.poll(() => path(page)).toBe(before)
  }

  await button(page, 'Acciones: Ana 00').click()
  await backCloses(page.getByRole('menu'))
  await button(page, 'Acciones: Ana 00').click()
  await page.getByRole('menuitem', { name: 'Eliminar' }).click()
  await backCloses(button(page, 'Si, eliminar'))
  await button(page, 'Añadir nuevo cliente').click()
  await backCloses(page.getByRole('dialog'))

  await page.getByRole('link', { name: 'Ana 00' }).click()
  await page.waitForURL(/planificacion/)
  // The focus is in the new screen, so that Tab does not go through the menus.
  await expect.poll(() => holdsFocus(page.locator('main'))).toBe(true)
  await page.goto(page.url().replace('planificacion', 'informacion'))
  await page.locator('button.topNavMobile-title').click()
  await page.locator('#topNavMobileMenu a[href$=documentos]').click()
  await page.getByText('documentos compartidos').waitFor()
  await page.locator('button.topNavMobile-title').click()
  await backCloses(page.locator('#topNavMobileMenu'))
  await back(page)
  await page.waitForURL(/informacion/)
})

it('Back closes a dialog even on the screen that was opened first, and then leaves the page', async () => {
  const page = await openHome(390)
  await page.goto(new URL('/clientes', page.url()).href)
  const dialog = page.getByRole('dialog')
  for (const leave of [back, (at: Page) => at.keyboard.press('Escape')]) {
    await button(page, 'Añadir nuevo cliente').click()
    await dialog.waitFor()
    await leave(page)
    await dialog.waitFor({ state: 'hidden' })
    expect(path(page)).toBe('/clientes')
  }
  await back(page)
  await page.waitForURL('**/home-profesional')
})

it('Back closes a dialog even on the first screen after the login page', async () => {
  const { email } = await newTrainer()
  const page = await openPage({ address: server.address, path: '/login', width: 390 })
  await signIn(page, email, memberPassword)
  await button(page, 'Añadir nuevo cliente').click()
  const dialog = page.getByRole('dialog')
  await dialog.waitFor()
  await back(page)
  await dialog.waitFor({ state: 'hidden' })
  expect(path(page)).toBe('/clientes')
})

it('Leaving a screen cancels its question, and Back returns after a press on the logo', async () => {
  const page = await openList(1280)
  await tab(page).click()
  await button(page, 'Eliminar').first().click()
  await button(page, 'Si, eliminar').waitFor()
  // Leaves the screen like a push notification, which works despite an open question.
  await page.locator('a.navbar-brand').dispatchEvent('click')
  await page.waitForURL('**/home-profesional')
  await button(page, 'Si, eliminar').waitFor({ state: 'hidden' })

  await back(page)
  await expect.poll(() => page.locator('.grid-link').count()).toBe(3)
  expect(path(page)).toBe('/clientes')
})

it('Escape and Back close stacked dialogs one at a time, and choose neither answer of a question', async () => {
  const page = await openPage({ path: '/styleResources', width: 1280, moving: true })
  await button(page, 'Abrir editor').waitFor()
  // Adds a screen to go back to, since no link leads to this one.
  await page.evaluate(() => {
    const { state } = history
    history.replaceState({ ...state, position: state.position - 1 }, '', '/login')
    history.pushState(state, '', '/styleResources')
  })
  await button(page, 'Abrir editor').click()
  const editor = page.getByRole('dialog', { name: 'Editor de ejemplo' })
  await button(editor, 'Abrir otro diálogo').click()
  const second = page.getByRole('dialog', { name: 'Otro diálogo' })
  await expect.poll(() => holdsFocus(second)).toBe(true)
  await page.keyboard.press('Escape')
  await second.waitFor({ state: 'hidden' })
  await expect.poll(() => holdsFocus(button(editor, 'Abrir otro diálogo'))).toBe(true)

  for (const dismiss of [() => page.keyboard.press('Escape'), () => back(page)]) {
    await dismiss()
    await button(page, 'Descartar').waitFor()
    await dismiss()
    await button(page, 'Descartar').waitFor({ state: 'hidden' })
    await expect.poll(() => holdsFocus(editor)).toBe(true)
  }

  await button(editor, 'Cerrar').click()
  await button(page, 'Descartar').click()
  await page.getByText('Cambios descartados').waitFor()
  await editor.waitFor({ state: 'hidden' })
})

it('A quick press on a dialog or a question counts, even while it is still sliding in', async () => {
  const page = await openPage({ path: '/styleResources', width: 1280, moving: true })
  const motion = await page.context().newCDPSession(page)
  await motion.send('Animation.enable')

  async function pressWhileItComes(target: Locator): Promise<void> {
    await target.waitFor()
    const { x, y, width, height } = (await target.boundingBox())!
    await page.mouse.move(x + width / 2, y + height / 2)
    await page.mouse.down()
    await motion.send('Animation.setPlaybackRate', { playbackRate: 1 })
    await page.waitForTimeout(350)
    await page.mouse.up()
  }

  await button(page, 'Abrir editor').waitFor()
  await motion.send('Animation.setPlaybackRate', { playbackRate: 0 })
  await button(page, 'Abrir editor').click()
  await pressWhileItComes(button(page.getByRole('dialog', { name: 'Editor de ejemplo' }), 'Cerrar'))
  await button(page, 'Descartar').waitFor()
  await page.keyboard.press('Escape')
  await button(page, 'Descartar').waitFor({ state: 'detached' })
  await motion.send('Animation.setPlaybackRate', { playbackRate: 0 })
  await page.keyboard.press('Escape')
  await pressWhileItComes(button(page, 'Descartar'))
  await page.getByText('Cambios descartados').waitFor()
})

it('A question keeps the focus, and Enter alone never confirms a deletion', async () => {
  const page = await openList(1280)
  await tab(page).click()
  const opener = button(page, 'Eliminar').first()
  await opener.press('Enter')
  const question = page.getByRole('alertdialog', { name: '¿Estás seguro?' })
  await expect.poll(() => holdsFocus(button(question, 'No, cancelar'))).toBe(true)
  for (const next of ['Si, eliminar', 'No, cancelar']) {
    await page.keyboard.press('Tab')
    expect(await holdsFocus(button(question, next))).toBe(true)
  }
  await page.keyboard.press('Enter')
  await question.waitFor({ state: 'hidden' })
  await expect.poll(() => holdsFocus(opener)).toBe(true)
  expect(await page.locator('tbody tr').count()).toBe(3)
})

it('A question stays open when the server refuses the action, and can be answered again', async () => {
  const page = await openList(1280)
  await tab(page).click()
  const address = await page.locator('.grid-link').first().getAttribute('href')
  const setArchived = (archived: boolean) =>
    server.services.db.clients.update(address!.split('/')[2]!, ({ subscriptionData }) =>
      void Object.assign(subscriptionData, { archived }))
  await button(page, 'Eliminar').first().click()
  const question = page.getByRole('alertdialog', { name: '¿Estás seguro?' })
  await question.waitFor()

  await setArchived(false)
  await button(question, 'Si, eliminar').click()
  await page.getByText('Archiva primero a este cliente.').waitFor()
  await setArchived(true)
  await button(question, 'Si, eliminar').click()
  const done = page.getByRole('status', { name: '¡Eliminado!' })
  await done.waitFor()
  // The message does not take the focus, so no key is lost.
  await page.waitForFunction(() =>
    document.querySelector('.show[role=status]') && document.activeElement?.closest('main'))
  await done.waitFor({ state: 'hidden', timeout: 2500 })
  await expect.poll(() => page.locator('tbody tr').count()).toBe(2)
})

it('After a row is deleted the focus is in the next one', async () => {
  const page = await openList(1280)
  await tab(page).click()
  const rows = page.locator('tbody tr')
  await expect.poll(() => rows.count()).toBe(3)
  await button(rows.nth(1), 'Eliminar').press('Enter')
  await button(page, 'Si, eliminar').press('Enter')
  await expect.poll(() => rows.count()).toBe(2)
  await expect.poll(() => holdsFocus(rows.nth(1)), { timeout: 5000 }).toBe(true)
})

it('The list keeps tab, search, page and scroll position, after Back and after a link from a file', async () => {
  const page = await openList(390, 58)
  await tab(page).click()
  await page.getByRole('searchbox').fill('ana')
  await button(page, 'Siguiente').click()
  const link = page.locator('.grid-link').nth(24)
  // Turning the page scrolls too, and may still move the list after it was scrolled here.
  await expect.poll(() => link.evaluate(async (element) => {
    element.scrollIntoView({ block: 'center', behavior: 'instant' })
    const before = scrollY
    for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame)
    return scrollY - before
  })).toBe(0)
  const place = async () => ({
    tab: await tab(page).getAttribute('aria-selected'),
    search: await page.getByRole('searchbox').inputValue(),
    line: await page.locator('.data-grid-footer > span').textContent(),
    top: await page.evaluate(() => Math.round(scrollY)),
  })
  const left = await place()
  expect(left).toMatchObject({ tab: 'true', search: 'ana', line: '31 - 58 de 58' })
  expect(left.top).toBeGreaterThan(1200)

  const byLink = () => page.locator('.topnavbar a[href="/clientes"]').dispatchEvent('click')
  for (const goBack of [() => back(page), byLink]) {
    await link.click()
    await page.waitForURL(/planificacion/)
    // Waits until the list's subscription has ended, so that its rows come late.
    await page.waitForTimeout(3200)
    await goBack()
    await expect.poll(place, { timeout: 4000 }).toEqual(left)
  }
})

it('A toast does not cover the floating button', async () => {
  const page = await openList(360)
  await button(page, 'Acciones: Ana 03').click()
  await page.getByRole('menuitem', { name: 'Archivar' }).click()
  await page.getByText('pasa a Archivados').waitFor()
  await expect.poll(() => canBePressed(button(page, 'Añadir nuevo cliente')), { timeout: 1500 }).toBe(true)
})

it('The page shows within two seconds that the browser is offline, and that it is online again', async () => {
  const page = await openList(390)
  const notice = page.getByText('Sin conexión')
  const isSeen = () => notice.evaluateAll((all) => all.some((each) => getComputedStyle(each).opacity === '1'))
  await page.context().setOffline(true)
  await expect.poll(isSeen, { timeout: 2000 }).toBe(true)
  await page.context().setOffline(false)
  await notice.waitFor({ state: 'detached', timeout: 2000 })
})
