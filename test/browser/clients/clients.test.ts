import type { Page } from 'playwright-core'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { Refusal } from '@/both/platform/caller'
import { Conduct } from '@/server/platform/limits/conduct'
import { startLine } from '../../line'
import { mailsTo } from '../../mails'
import { memberPassword, startTestServer, testMember, unique } from '../../server/support'
import { button, keptDraft, onDevice, press, seeSuccess } from '../gestures'
import { lineFaults, openAs, openPage, signIn } from '../support'

const server = await startTestServer({ page: 'build/page' }, { APP_VERSION: '1.9.10' })
afterAll(() => server.close())

type Member = Awaited<ReturnType<typeof testMember>>
let owner: Member
let mate: Member
let subdomain: string

/** Vera's team: she, Diego, and six clients. */
beforeEach(async () => {
  subdomain = unique('vera').toLowerCase()
  const plan = { name: 'Mensual', description: '', price: 49.9, frecuency: '1', stripePlan: '', stripeProduct: '' }
  owner = await testMember(server, 'professional', 'Vera', {
    personalData: { name: 'Vera', surname: 'Gil', phone: '600', subdomain },
    paymentsData: { products: [{ ...plan, id: 'now', removed: false }, { ...plan, id: 'old', removed: true }] },
    subscriptionData: { compliance: { day: 0, week: 70, month: 80 } },
    clientTags: ['Fuerza', 'Online'],
  })
  mate = await testMember(server, 'collaborator', 'Diego', {
    subscriptionData: { teamProfessional: owner.id, compliance: { day: 0, week: 65, month: 60 } },
  })

  const clients: [name: string, trainers: string[], tags: string[], lastActivity?: string][] = [
    ['Ana', [owner.id], ['Online'], '2026-01-02T10:00:00.000Z'],
    ['Luis', [owner.id, mate.id], ['Fuerza', 'Online'], '2026-01-03T10:00:00.000Z'],
    ['Rosa', [mate.id], ['Fuerza']],
    ['Hugo', [], []],
    ['Inés', [], []],
    ['Leo', [], []],
  ]
  await Promise.all(clients.map(([name, collaboratorId, tags, lastCalEventCompleted], index) => {
    const compliance = { day: 0, week: 0, month: 0, lastCalEventCompleted }
    const plan = { status: 'activeGuest', plan_name: 'Invitado' }
    return server.services.db.clients.insert({
      userId: unique(name), tags, createdAt: `2026-01-0${index + 1}T00:00:00.000Z`, evolution: {},
      personalData: { name, surname: 'Sanz', email: `${name}@example.com` },
      subscriptionData: { ...plan, professionalId: owner.id, collaboratorId, compliance },
    } as never)
  }))
})

const openList = (member: Member, width: number): Promise<Page> =>
  openAs(member, { address: server.address, path: '/clientes', width })
const open = (page: Page, tab: string) => page.getByRole('tab', { name: tab }).click()
const boxOf = (page: Page, name: string) => page.getByRole('row', { name: `${name} Sanz` }).getByLabel('Seleccionar')

/** Waits until the list shows these clients, in this order. */
function lists(page: Page, ...names: string[]) {
  const shown = () => page.locator('.data-grid .grid-link').allTextContents()
  return expect.poll(shown).toEqual(names.map((name) => `${name} Sanz`))
}

it('An owner filters, tags, assigns, archives and restores clients, and all lists follow at once', async () => {
  const page = await openList(owner, 1280)
  const phone = await openList(mate, 390)
  await lists(page, 'Luis', 'Ana', 'Rosa')
  await lists(phone, 'Luis', 'Rosa')
  expect(await phone.getByRole('tab').allTextContents()).toEqual(['Activos 2', 'Archivados 0'])

  const filter = page.getByLabel('Filtrar por etiquetas').and(page.locator('input'))
  for (const tag of ['Fuerza', 'Online']) {
    await filter.fill(tag)
    await filter.press('Enter')
  }
  await lists(page, 'Luis', 'Ana', 'Rosa')
  await page.getByText('Todas las etiquetas').click()
  await lists(page, 'Luis')
  await press(page, 'Quitar Fuerza')
  await press(page, 'Quitar Online')
  await page.getByLabel('Filtro de clientes por colaborador').selectOption('Diego Gil')
  await lists(page, 'Luis', 'Rosa')
  await page.getByLabel('Filtro de clientes por colaborador').selectOption('Todos')

  await press(page, 'Etiquetar clientes')
  await boxOf(page, 'Ana').check()
  await boxOf(page, 'Rosa').check()
  await press(page, 'Añadir etiquetas 2')
  await page.getByRole('dialog').getByRole('combobox').fill('Verano')
  await press(page, 'Asignar etiquetas')
  await seeSuccess(page, 'Etiquetas asignadas con éxito')
  await filter.fill('ver')
  await page.getByRole('option', { name: 'Verano' }).click()
  await lists(page, 'Ana', 'Rosa')
  await press(page, 'Quitar Verano')

  await open(page, 'Pendientes de asignar')
  await lists(page, 'Hugo', 'Inés', 'Leo')
  await boxOf(page, 'Hugo').check()
  await boxOf(page, 'Inés').check()
  await boxOf(page, 'Leo').check()
  await boxOf(page, 'Inés').uncheck()
  await press(page, 'Asignar clientes')
  await page.getByRole('radio', { name: 'Diego' }).check()
  await press(page, 'Asignar')
  await seeSuccess(page, '¡Asignación realizada con éxito!')
  await lists(page, 'Inés')
  await lists(phone, 'Luis', 'Rosa', 'Hugo', 'Leo')

  await press(phone, 'Acciones: Hugo Sanz')
  await phone.getByRole('menuitem', { name: 'Archivar' }).click()
  await lists(phone, 'Luis', 'Rosa', 'Leo')
  await open(page, 'Archivados')
  await lists(page, 'Hugo')
  await press(page, 'Reactivar')
  await lists(page)
  await open(page, 'Asignados')
  await lists(page, 'Luis', 'Ana', 'Rosa', 'Leo', 'Hugo')
  await lists(phone, 'Luis', 'Rosa', 'Leo', 'Hugo')
  await phone.getByLabel('Ordenar').selectOption({ label: 'Etiquetas ↓' })
  await lists(phone, 'Rosa', 'Luis', 'Leo', 'Hugo')
  // An empty text gets no separating dot.
  expect(await phone.locator('.list-row-text > :not(:empty)').allInnerTexts()).not.toContain('')

  // The list does not open again on a tab that is empty by now.
  await open(page, 'Archivados')
  await page.getByRole('link', { name: 'Equipo', exact: true }).click()
  await page.waitForURL('**/equipo')
  await page.getByRole('link', { name: 'Clientes', exact: true }).click()
  await lists(page, 'Luis', 'Ana', 'Rosa', 'Hugo', 'Leo')
})

it('A double press archives one client, and not also the next one in the list', async () => {
  const page = await openList(owner, 1280)
  await open(page, 'Pendientes de asignar')
  await lists(page, 'Hugo', 'Inés', 'Leo')
  await button(page, 'Archivar').first().click()
  await lists(page, 'Inés', 'Leo')
  await button(page, 'Archivar').first().dispatchEvent('click', { detail: 2 })
  await button(page, 'Archivar').last().click()
  await lists(page, 'Inés')
  expect(await page.getByRole('tab', { name: 'Archivados' }).textContent()).toBe('Archivados 2')
})

it('A trainer who deletes a client is told what he has to remove himself, and loses his drafts about her', async () => {
  const { clients } = server.services.db
  const ana = (await clients.findOne({ 'personalData.name': 'Ana', 'subscriptionData.professionalId': owner.id }))!
  await clients.update(ana._id, (client) => void (client.documents = ['rutina']))
  const page = await openAs(owner, { address: server.address, path: `/clientes/${ana._id}/informacion`, width: 1280 })
  await press(page, 'Editar')
  await page.getByLabel('Notas').fill('Le duele la rodilla')
  await keptDraft(page, 'Le duele')

  await clients.update(ana._id, ({ subscriptionData }) => void (subscriptionData.archived = true))
  await page.goto(`${server.address}/clientes`)
  await open(page, 'Archivados')
  await press(page, 'Eliminar')
  await page.getByText('Lo que haya suyo en los documentos que le diste, quítalo tú.').waitFor()
  await press(page, 'Si, eliminar')
  await lists(page)
  await expect.poll(() => onDevice(page, 'drafts')).toEqual([])
})

it('The list is filtered while a phone\'s keyboard is still composing the name', async () => {
  const page = await openList(owner, 390)
  await page.getByRole('searchbox').focus()
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'lui', selectionStart: 3, selectionEnd: 3 })
  await expect.poll(() => page.locator('.grid-link').allTextContents()).toEqual(['Luis Sanz'])
})

it('The search finds a client beyond those that a long list shows, and his row leads to his file', async () => {
  const insert = (name: string) => server.services.db.clients.insert({
    userId: unique('many'), createdAt: '2026-01-01T00:00:00.000Z', evolution: { metrics: [] },
    personalData: { name, surname: 'Sanz', email: '' },
    subscriptionData: { status: 'activeGuest', professionalId: owner.id, collaboratorId: [owner.id], compliance: {} },
  } as never) as Promise<{ _id: string }>
  for (let count = 100; count < 230; count++) await insert(`Socio ${count}`)
  const { _id: zoe } = await insert('Zoe')

  const page = await openList(owner, 1280)
  const seek = () => page.getByPlaceholder('Busca por nombre').fill('zoe')
  const choose = async (name: string) => {
    await press(page, 'Acciones: Zoe Sanz')
    await page.getByRole('menuitem', { name }).click()
  }
  const ways = {
    planificacion: () => page.getByRole('cell', { name: 'Nunca' }).click(),
    informacion: () => choose('Ver información'),
    evolucion: () => choose('Métricas y progreso'),
  }
  for (const [place, go] of Object.entries(ways)) {
    await seek()
    await lists(page, 'Zoe')
    await go()
    await page.waitForURL(`**/clientes/${zoe}/${place}`)
    await page.getByText('Zoe Sanz').first().waitFor()
    await page.goBack()
  }
  await seek()
  await choose('Enviar Mensaje')
  await page.getByPlaceholder('Escribe aquí').fill('Hola')
  await page.getByPlaceholder('Escribe aquí').press('Enter')
  await expect.poll(() => server.services.db.messages.count({ 'to._id': zoe })).toBe(1)
})

it('An owner invites clients by mail and by a link, and both ways lead to his sign-up', async () => {
  await owner.call('addGuest', { email: `${unique('eva')}@example.com`, name: 'Eva', surname: 'Paz', type: 'client' })
  const page = await openList(owner, 390)
  await open(page, 'Invitados')
  await page.getByText('Eva Paz', { exact: true }).waitFor()
  await press(page, 'Añadir nuevo cliente')
  await press(page, 'Confirmar')
  await page.getByText('El email introducido no es válido!').waitFor()

  const email = `${unique('nora')}@example.com`
  await page.getByLabel('Correo electrónico').fill(email)
  await page.getByLabel('Nombre', { exact: true }).fill('nora')
  await page.getByLabel('Apellido').fill('gil')
  const plans = page.getByLabel('Invitar a un plan')
  const none = 'NO ENVIAR INVITACION A PLAN DE PAGO*'
  const offered = await plans.locator('option').allTextContents()
  expect(offered.map((text) => text.trim())).toEqual(['Seleccionar', none, 'Mensual -- 49.9€ al mes'])
  await plans.selectOption(none)
  await press(page, /compartir un link/)
  const shared = await page.locator('#linkInvitationText').textContent()
  // If the browser does not let the page copy the link, it is shown.
  await press(page, 'Copiar link')
  await page.getByRole('alertdialog').getByText(shared!).waitFor()
  await press(page, 'OK')
  await press(page, 'Confirmar')
  const told = await page.getByText('puedes compartirle directamente este link').textContent()
  // Granted beforehand, because a browser without a window cannot ask for it.
  await page.context().grantPermissions(['clipboard-write'])
  await press(page, 'Copiar link')
  await page.getByText('Link copiado').waitFor()
  const newest = page.getByRole('listitem').filter({ hasText: 'Fecha activación: -' }).first()
  await expect.poll(() => newest.textContent()).toContain(`Nora Gil${email}`)

  const [mailed = ''] = mailsTo(email, server.folder)[0]!.links
  const [handedOn, proof] = mailed.replace('para=', 'email=').split('&proof=')
  // The link that the trainer passes on does not prove that its reader owns the mailbox.
  expect(told?.endsWith(handedOn!)).toBe(true)
  expect(proof).toBeTruthy()
  for (const link of [shared, mailed]) {
    const visitor = await openPage({ address: server.address, path: link! })
    await visitor.getByText('1 de 9').waitFor()
    expect(visitor.url()).toContain(`/checkout-form/${subdomain}?product=invitation`)
  }
})

it('An invitation that is written while another one waits offline is kept, and each is sent once', async () => {
  const line = await startLine(Number(new URL(server.address).port))
  const address = `http://localhost:${line.port}`
  const page = await openAs(owner, { address, path: '/clientes', expected: lineFaults })
  const [first, next] = [`${unique('nora')}@example.com`, `${unique('ivo')}@example.com`]
  await press(page, 'Añadir nuevo cliente')
  const email = page.getByLabel('Correo electrónico')
  await email.fill(first)
  await page.getByLabel('Nombre', { exact: true }).fill('nora')
  await page.getByLabel('Apellido').fill('gil')
  await page.getByLabel('Invitar a un plan').selectOption('invitation')
  line.cut()
  await press(page, 'Confirmar')
  await page.getByText('1 cambio por enviar').waitFor()
  await page.goBack()
  await press(page, 'Añadir nuevo cliente')
  await email.fill(next)
  line.mend()
  await page.getByText('puedes compartirle directamente este link').waitFor()
  await press(page, 'OK')
  expect(await email.inputValue()).toBe(next)
  await press(page, 'Confirmar')
  await page.getByText('puedes compartirle directamente este link').waitFor()
  expect([first, next].map((address) => mailsTo(address, server.folder).length)).toEqual([1, 1])
})

it('A trainer whose list is refused is told why, and can open it once it is allowed', async () => {
  const check = vi.spyOn(Conduct.prototype, 'check').mockImplementation((name) => {
    if (name.startsWith('allClients')) throw new Refusal('Vuelve a intentarlo mañana.')
  })
  const page = await openList(owner, 390)
  await page.getByText('Vuelve a intentarlo mañana.').waitFor()
  check.mockRestore()
  await page.reload()
  await lists(page, 'Luis', 'Ana', 'Rosa')
})

it('A phone app that is older than the server asks for an update', async () => {
  const page = await openPage({ address: server.address, path: '/login' })
  await page.addInitScript(() => {
    const Plugins = { App: { addListener() {} }, AppSettings: { get: async () => ({}) } }
    Object.assign(window, { Capacitor: { isNativePlatform: () => true, Plugins } })
  })
  await page.reload()
  server.services.settings.APP_VERSION = '1.10.0'
  await signIn(page, owner.email, memberPassword)
  await page.getByText('Es necesario actualizar la app').waitFor()
})
