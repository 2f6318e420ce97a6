import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { longAgo } from '../../server/team'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

/** Tests that the page shows where something does not fit, and that it can be reached. */

const long = 'Maximiliana'.repeat(5)
const personalData = { name: long, surname: long, email: `${long}@example.com`, notes: long }
const { db, owner, collaborator, client, absentClient, insert, open } =
  await browserTeam({ client: { personalData, tags: [long] } })
const workoutId = await insert('workouts', {
  name: 'Pecho', description: '', owner: owner.id, ownerName: 'Laura Gil', team: owner.id, public: false,
  removed: false, createdAt: longAgo, exercises: [{
    type: 'simple', exerciseId: 'gone', name_provisional: 'Press de banca', url_provisional: false,
    images_provisional: false, sets: 3, target: '8', rest: '60', status: 'pending',
  }],
})

const isWithin = (inner: Locator, outer: string) => inner.evaluate((element, selector) => {
  const [own, box] = [element, element.closest(selector)!].map((one) => one.getBoundingClientRect())
  return own!.left >= box!.left - 1 && own!.right <= box!.right + 1
}, outer)

it('Tabs follow the arrow keys, keep the active one in sight and point to those beyond the edge', async () => {
  const page = await open(owner, '/clientes', { width: 360 })
  const active = page.getByRole('tab', { selected: true })
  const arrows = () => page.locator('.tab-bar-more').evaluateAll((all) => all.map(({ classList }) => classList[1]))
  await page.getByRole('tab', { name: 'Asignados 1' }).focus()
  await expect.poll(arrows).toEqual(['after'])

  const steps = [['ArrowRight', 'Pendientes'], ['Home', 'Asignados'], ['ArrowLeft', 'Archivados']] as const
  for (const [key, name] of steps) {
    await page.keyboard.press(key)
    await page.getByRole('tabpanel', { name }).waitFor()
    expect(await page.locator(':focus').innerText()).toContain(name)
    await expect.poll(() => isWithin(active, '.nav-tabs')).toBe(true)
  }
  await expect.poll(arrows).toEqual(['before'])

  // All tabs together are one stop for the Tab key.
  await page.keyboard.press('Shift+Tab')
  expect(await page.locator('[role=tab]:focus').count()).toBe(0)
})

it('A tab that is a link gets the focus by an arrow key, and opens only by Enter', async () => {
  const page = await open(owner, '/home-profesional')
  await page.getByRole('tab', { selected: true }).press('End')
  expect(await page.locator(':focus').innerText()).toBe('Mi equipo')
  expect(new URL(page.url()).pathname).toBe('/home-profesional')
  await page.keyboard.press('Enter')
  await page.waitForURL('**/equipo')
})

it('The keyboard focus is visible on the open section too, which is marked even with high contrast', async () => {
  const page = await open(owner, '/clientes', { width: 1280 })
  const links = page.locator('.topnavbar .nav-link')
  await links.first().press('Shift+Tab')
  await page.keyboard.press('Tab')
  expect(await links.first().evaluate((link) => getComputedStyle(link).outlineStyle)).toBe('solid')

  await page.emulateMedia({ forcedColors: 'active' })
  for (const choices of [links, page.getByRole('tab')]) {
    const grounds = await choices.evaluateAll((all) => all.map((one) => getComputedStyle(one).backgroundColor))
    expect(grounds.filter((ground) => ground !== grounds[1])).toEqual([grounds[0]])
  }

  // Screen readers are told about a new message, and about the screen that a menu has opened.
  const heard = (text: string) => page.locator('[aria-live] p', { hasText: text }).waitFor()
  await db.professionals.update(owner.id, (record) => void (record.notifications = { chat: true }))
  await heard('Novedades en el chat')
  await links.nth(2).press('Enter')
  await heard('Tu equipo')
})

/** Returns the elements that end beyond their card, unless they are cut off with dots. */
const brokenOut = (page: Page) => page.locator('.card *, .data-grid *').evaluateAll((all) => all.filter((element) => {
  const card = element.closest('.card, .data-grid')!.getBoundingClientRect()
  const isBeyond = element.getBoundingClientRect().right > card.right + 1
  return isBeyond && !element.closest('.table-responsive, .list-row-text, .list-row-title')
}).map(({ outerHTML }) => outerHTML.slice(0, 80)))

it.each(['/clientes', `/clientes/${client.id}/informacion`, '/home-profesional'].map((path) => [path]))(
  'Long names and addresses stay in their cards (%#)',
  async (path) => {
    const page = await open(owner, path, { width: 360 })
    await page.locator('.card, .data-grid').getByText(long).first().waitFor()
    expect(await brokenOut(page)).toEqual([])
    expect(await flawsOf(page)).toEqual([])
  },
)

it.each([
  ['/home-profesional', 768, 'semana'],
  ['/libreria/workouts/new', 320, 'No superserie'],
])('The crowded line of %s fits a window of %i px', async (path, width, button) => {
  const page = await open(owner, path, { width })
  await page.getByRole('button', { name: button }).waitFor()
  expect(await flawsOf(page)).toEqual([])
})

it.each([
  ['/home-profesional/schedule'],
  ['/libreria/recetas'],
  ['/landing-personalizacion'],
  [`/clientes/${client.id}/planificacion`],
  [`/clientes/${client.id}/informacion`],
  ['/libreria/programas/new'],
  [`/libreria/workouts/${workoutId}`],
])('With letters twice as large a phone scrolls only downwards (%#)', async (path) => {
  const page = await open(owner, path, { own: 'large letters' })
  await page.locator('.card, .data-grid, #landing-form, #exerciseList').first().waitFor()
  const loaders = page.locator('.loader-dots, .skeleton, .spinner-border').filter({ visible: true })
  await expect.poll(() => loaders.count()).toBe(0)
  const beyond = () => page.evaluate(() => document.documentElement.scrollWidth - innerWidth)
  expect(await beyond()).toBe(0)
})

it.each([
  [1280, 32],
  [800, 12],
])('A window of %i px has room for what clients have done, with letters of %i px', async (width, standard) => {
  const page = await open(owner, '/home-profesional', { width })
  const inspector = await page.context().newCDPSession(page)
  await inspector.send('Page.setFontSizes', { fontSizes: { standard } })
  const list = page.getByRole('group', { name: 'Actividades recientes' })
  await list.getByRole('listitem').waitFor({ state: 'attached' })
  await expect.poll(() => list.evaluate((box) => box.clientWidth)).toBeGreaterThan(12 * standard)
  expect(await list.evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0)
})

it('A long list on the home page ends within a row, which fades until the last one is visible', async () => {
  const slow = { subscriptionData: { compliance: { day: 0, week: 10, month: 10 } } }
  for (let count = 0; count < 16; count++) await absentClient(`Ana${count}`, [collaborator], slow)
  const page = await open(owner, '/home-profesional', { width: 1280 })
  const list = page.getByRole('group', { name: 'Clientes con tareas sin completar' })
  const end = () => list.evaluate((box) => {
    const { bottom } = box.getBoundingClientRect()
    const rows = [...box.querySelectorAll('li')].map((row) => row.getBoundingClientRect())
    const isWithinRow = rows.some((row) => row.top < bottom - 4 && row.bottom > bottom + 4)
    return { isWithinRow, fades: getComputedStyle(box).maskImage !== 'none' }
  })

  await expect.poll(end).toEqual({ isWithinRow: true, fades: true })
  await list.evaluate((box) => box.scrollTo(0, box.scrollHeight))
  await expect.poll(end).toEqual({ isWithinRow: false, fades: false })
})

it('On a phone the round "+" hides while scrolling down, and covers no row at the end of the list', async () => {
  const page = await open(owner, '/clientes', { width: 360, height: 400 })
  const [plus, menu] = [page.locator('.btn-floating'), page.getByRole('button', { name: /^Acciones/ }).last()]
  await menu.waitFor()
  const isUncovered = (one: Locator) => one.evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
  })
  const scroll = (way: number) => page.evaluate((by) => scrollBy(0, by), way)

  await scroll(20)
  await expect.poll(() => isUncovered(plus)).toBe(false)
  await scroll(-10)
  await expect.poll(() => isUncovered(plus)).toBe(true)
  await scroll(10_000)
  await expect.poll(async () => [await isUncovered(plus), await isUncovered(menu)]).toEqual([true, true])
})

it('With wide scroll bars, a table that fits has none, and a long dialog has only its own', async () => {
  const page = await open(owner, '/clientes', { width: 1280, height: 500 })
  const beyond = (selector: string) =>
    page.locator(selector).evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)
  await page.locator('.grid-menu button').first().waitFor()
  expect(await beyond('.table-responsive')).toBe(0)
  await page.getByRole('button', { name: 'Añadir nuevo cliente' }).click()
  await expect.poll(() => beyond('.modal.show .modal-content')).toBeGreaterThan(0)
  expect(await beyond('.modal.show')).toBe(0)
})

it('The long name of a trainer fits into the filter of the clients, and into a client\'s file', async () => {
  const names = { name: long.repeat(2), surname: long }
  await db.professionals.update(collaborator.id, ({ personalData: own }) => void Object.assign(own, names))
  const page = await open(owner, '/clientes', { width: 844 })
  await page.getByLabel('Filtro de clientes por colaborador').waitFor()
  expect(await flawsOf(page)).toEqual([])
  await page.setViewportSize({ width: 360, height: 800 })
  await page.goto(`/clientes/${client.id}/informacion`)
  await page.locator('li').getByText(long).first().waitFor()
  expect(await flawsOf(page)).toEqual([])
})
