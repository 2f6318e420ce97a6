import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { mailsTo } from '../../mails'
import { startTestServer, testMember, unique } from '../../server/support'
import { button, comeBackAt, onDevice, press, sees, seeSuccess, withFailingLine } from '../gestures'
import { lineFaults, openAs } from '../support'
import { flawsOf } from '../walk/flaws'

type Member = Awaited<ReturnType<typeof testMember>>

let server: Awaited<ReturnType<typeof startTestServer>>
let owner: Member
let mate: Member

const habits = {
  name: 'Hábitos',
  automatic: false,
  questions: [{ question: '¿Cuánto duermes?' }, { question: '¿Fumas?' }],
}

beforeAll(async () => {
  server = await startTestServer({ page: 'build/page' })
  owner = await testMember(server, 'professional', 'Laura', { forms: [habits] })
  mate = await testMember(server, 'collaborator', 'Diego', { subscriptionData: { teamProfessional: owner.id } })
})
afterAll(async () => {
  owner.close()
  mate.close()
  await server.close()
})

async function newClient(name: string, more: object = {}): Promise<string> {
  const client = {
    userId: unique('user'),
    personalData: {
      name,
      surname: 'Gil',
      email: 'x@example.com',
      notes: '',
      gender: 'female',
      birthdate: '1990-05-17T00:00:00.000Z',
      parQ: ['no', 'no', 'si'],
    },
    subscriptionData: {
      professionalId: owner.id,
      collaboratorId: [owner.id, mate.id],
      compliance: {},
      status: 'activeGuest',
      plan_name: 'Invitado',
    },
    evolution: { height: '170', metrics: [] },
    createdAt: '2026-01-01T00:00:00.000Z',
    ...more,
  }
  return (await server.services.db.clients.insert(client as never))._id
}
const stored = async (id: string) => (await server.services.db.clients.get(id))!

const openFile = (trainer: Member, clientId: string, expected?: RegExp): Promise<Page> =>
  openAs(trainer, { address: server.address, path: `/clientes/${clientId}/informacion`, expected })

it('An owner sees who trains a client, including a trainer who has joined the team since the last visit', async () => {
  const id = await newClient('Ana')
  const page = await openFile(owner, id)
  const trainers = page.getByRole('listitem')
  await trainers.getByText('Diego Gil').waitFor()

  const nora = await testMember(server, 'collaborator', 'Nora', { subscriptionData: { teamProfessional: owner.id } })
  nora.close()
  await owner.call('assignClientToCollaborator', nora.id, [id])
  await page.reload()
  await trainers.getByText('Nora Gil').waitFor()
})

it('A client sees that his email address is unconfirmed, and his trainer corrects a typo in it', async () => {
  const { services: { db }, folder, address } = server
  const subscriptionData = { professionalId: owner.id, collaboratorId: [], status: 'activeGuest', compliance: {} }
  const client = await testMember(server, 'client', 'Pedro', { subscriptionData, evolution: { metrics: [] } })
  client.close()
  await db.accounts.update(client.accountId, (account) => void (account.isUnconfirmed = true))
  await db.clients.update(client.id, ({ personalData }) => void (personalData.isEmailUnconfirmed = true))
  const own = await openAs(client, { address, path: '/dashboard-cliente' })
  await own.getByRole('link', { name: client.email }).waitFor()

  const page = await openFile(owner, client.id)
  const right = `${unique('pedro')}@example.com`
  await page.getByLabel('¿No es su email?').fill(right)
  await press(page, 'Corregir email')
  await page.getByText('Email corregido').waitFor()
  await page.getByRole('link', { name: right, includeHidden: true }).waitFor()
  // No mail is sent: after another typo, its link would let a stranger in.
  expect(mailsTo(right, folder)).toEqual([])
})

describe('The profile editor', () => {
  it('stores what was typed, the mode that was chosen last, and the tags for the whole team', async () => {
    const id = await newClient('Ana', { tags: ['Online'] })
    const page = await openFile(owner, id)
    await press(page, 'Editar')
    await page.getByLabel('Apellido').fill('lópez')
    for (const mode of ['Presencial', 'Mixto']) await page.getByRole('radiogroup').getByText(mode).click()
    await press(page, 'Quitar Online')
    await page.getByRole('combobox', { name: 'Etiquetas' }).fill('Fuerza')
    await page.keyboard.press('Enter')
    await press(page, 'Actualizar perfil')
    await seeSuccess(page, 'Perfil actualizado con éxito')

    await page.getByText('Mixto (Presencial y Online)').waitFor()
    expect(await stored(id)).toMatchObject({
      tags: ['Fuerza'],
      personalData: { name: 'ANA', surname: 'LÓPEZ' },
      subscriptionData: { mode: 'hybrid' },
    })
    await expect.poll(async () => (await server.services.db.professionals.get(owner.id))?.clientTags)
      .toEqual(['Fuerza'])
  })

  it('does not undo a colleague\'s change that the page has not received', async () => {
    const id = await newClient('Ana', { tags: ['Online'] })
    const page = await openFile(owner, id)
    const loseLine = await withFailingLine(page)
    await press(page, 'Editar')
    await page.getByRole('combobox', { name: 'Etiquetas' }).fill('Yoga,')
    await page.getByLabel('Notas').fill('Entrena de noche')
    loseLine()
    const meanwhile = { _id: id, surname: 'Paz', phone: '600', mode: 'hybrid' } as const
    await mate.call('updateClientAccount', meanwhile, false, ['Fuerza'])
    await press(page, 'Actualizar perfil')
    await expect.poll(() => stored(id)).toMatchObject({
      tags: ['Yoga', 'Fuerza'],
      personalData: { notes: 'Entrena de noche', surname: 'PAZ', phone: '600' },
      subscriptionData: { mode: 'hybrid' },
    })
  })

  it('keeps what was typed when the server refuses it, and never shows it for another client', async () => {
    const [id, other] = await Promise.all([newClient('Eva', { tags: ['Suya'] }), newClient('Sol')])
    const page = await openFile(mate, id, /No podemos aceptarlo/)
    await press(page, 'Editar')
    await page.getByLabel('Notas').fill('Entrena de noche')
    const tooMany = Array.from({ length: 201 }, (_, index) => String(index))
    await page.getByRole('combobox', { name: 'Etiquetas' }).fill(tooMany.join())
    const meanwhile = { _id: id, name: 'Eva', surname: 'Paz', notes: 'De día', phone: '', height: '170' }
    await owner.call('updateClientAccount', meanwhile, false, ['Nueva'])
    await expect.poll(() => page.getByLabel('Apellido').inputValue()).toBe('PAZ')
    expect(await page.locator('#editClientProfileModal .badge').allInnerTexts()).toEqual([...tooMany, 'Nueva'])
    await press(page, 'Actualizar perfil')
    await sees(page, 'No podemos aceptarlo así')
    expect(await page.getByLabel('Notas').inputValue()).toBe('Entrena de noche')

    await owner.call('deassignPt', mate.id, id)
    await sees(page, 'No encontramos a este cliente')
    await page.getByRole('dialog').waitFor({ state: 'hidden' })

    // Goes directly from one client's file to another's, as the browser's history can do.
    await page.evaluate((path) => {
      history.pushState(null, '', path)
      history.pushState(null, '', '/')
      history.back()
    }, `/clientes/${other}/informacion`)
    await press(page, 'Editar')
    expect(await page.getByLabel('Notas').inputValue()).toBe('')
    expect(await page.locator('#editClientProfileModal .badge').count()).toBe(0)
  })
})

it('A trainer uses up a voucher, credits the session to a colleague, and reactivates the voucher', async () => {
  const id = await newClient('Ana')
  const page = await openFile(owner, id)
  await page.getByRole('tab', { name: 'Plan y productos' }).click()
  await press(page, '+ Añadir bono')
  await page.getByLabel('Nombre del bono').fill('Bono de prueba')
  await page.getByLabel('Número de sesiones').fill('1')
  await press(page, 'Guardar')
  await seeSuccess(page, 'Bono añadido con éxito')

  await press(page, 'Canjear sesión')
  await page.getByLabel('Fecha de la sesión').fill('2026-03-10')
  await page.getByLabel('Canjeada por:').selectOption('Diego Gil')
  await page.getByLabel('Enviar recibo').uncheck()
  await press(page, 'Confirmar')
  await seeSuccess(page, 'Sesión canjeada con éxito')
  const session = {
    sessionNumber: 1,
    sessionDate: '2026-03-10T00:00:00.000Z',
    comment: '',
    professionalId: mate.id,
    profName: 'Diego Gil',
  }
  expect((await stored(id)).subscriptionData.sessionVouchers)
    .toMatchObject([{ consumedSessions: 1, redeemDates: [session] }])

  await press(page, 'Historial')
  await press(page, 'Eliminar última sesión y reactivar')
  await press(page, 'Si, eliminar sesión y reactivar')
  await seeSuccess(page, 'Bono reactivado con éxito')
  await page.getByText('Quedan 1 sesiones').waitFor()
})

it('A session that is credited to a colleague counts at once, before the server has answered', async () => {
  const id = await newClient('Ana')
  await owner.call('addSessionVoucherToClient', id, { name: 'Bono', sessions: '3', expirationDate: '' })
  const page = await openFile(owner, id)
  const loseLine = await withFailingLine(page)
  await page.getByRole('tab', { name: 'Plan y productos' }).click()
  await press(page, 'Canjear sesión')
  await page.getByLabel('Canjeada por:').selectOption('Diego Gil')
  loseLine()
  await press(page, 'Confirmar')
  await page.getByText('Quedan 2 sesiones').waitFor()
})

it('A voucher that two trainers reactivate at the same time gets back only one session', async () => {
  const id = await newClient('Ana')
  await owner.call('addSessionVoucherToClient', id, { name: 'Bono', sessions: '3', expirationDate: '' })
  const voucher = async () => (await stored(id)).subscriptionData.sessionVouchers![0]!
  await owner.call('sumOrSubtractSessionVoucherToClient', id, (await voucher()).id, 3)
  const page = await openFile(owner, id)
  await page.getByRole('tab', { name: 'Plan y productos' }).click()
  await press(page, 'Historial')
  await press(page, 'Eliminar última sesión y reactivar')
  await mate.call('redeemSessionVoucherToClient', id, (await voucher()).id, 3)
  await sees(page, 'Quedan 1 sesiones')
  await press(page, 'Si, eliminar sesión y reactivar')
  await seeSuccess(page, 'Bono reactivado con éxito')
  expect(await voucher()).toHaveProperty('consumedSessions', 2)
})

it('A session that is redeemed offline from a used-up voucher is refused, and leaves no draft', async () => {
  const id = await newClient('Ana')
  await owner.call('addSessionVoucherToClient', id, { name: 'Bono', sessions: '1', expirationDate: '' })
  const [voucher] = (await stored(id)).subscriptionData.sessionVouchers!
  const page = await openFile(owner, id, lineFaults)
  await page.getByRole('tab', { name: 'Plan y productos' }).click()
  await press(page, 'Canjear sesión')
  await page.getByLabel('Comentarios').fill('A las diez')
  await page.context().setOffline(true)
  await press(page, 'Confirmar')
  await page.getByText('está a salvo en este dispositivo').waitFor()
  await mate.call('sumOrSubtractSessionVoucherToClient', id, voucher!.id, 1)
  await page.context().setOffline(false)
  await page.getByText(/esta sesión: Este bono ya no tiene sesiones disponibles\.$/).waitFor()
  expect(await onDevice(page, 'drafts')).toEqual([])
})

it('Editing a voucher undoes neither a session redeemed meanwhile nor what a colleague has changed', async () => {
  const id = await newClient('Ana')
  const form = { name: 'Bono', sessions: '3', expirationDate: '' }
  await owner.call('addSessionVoucherToClient', id, form)
  const voucher = async () => (await stored(id)).subscriptionData.sessionVouchers![0]!
  const page = await openFile(owner, id)
  await page.getByRole('tab', { name: 'Plan y productos' }).click()
  await press(page, 'Editar Bono')
  await page.getByLabel('Caducidad').fill('2030-01-31')
  const voucherId = (await voucher()).id
  await mate.call('updateVoucher', id, voucherId, { ...form, name: 'Bono de mayo', sessions: '10' })
  const session = { sessionDate: '2026-03-10T00:00:00.000Z', comment: '', professionalId: mate.id }
  await mate.call('redeemSessionVoucherToClient', id, voucherId, session)
  await press(page, 'Actualizar')
  await seeSuccess(page, 'Bono actualizado con éxito')
  expect(await voucher())
    .toMatchObject({ name: 'Bono de mayo', sessions: '10', expirationDate: '2030-01-31', consumedSessions: 1 })
  await comeBackAt(page, new Date(2030, 1, 1, 12))
  await page.getByText('Caducado el 31 Enero 2030').waitFor()
})

it('The second half of a double press on "Quitar" does not remove the next offered product', async () => {
  const id = await newClient('Luz')
  for (const name of ['Uno', 'Dos']) {
    const product = { name, description: '', price: '10', visibleAllClients: 'false' }
    await owner.call('offerPrivateAddonToClient', id, (await owner.call('addAddonProduct', product))._id)
  }
  const page = await openFile(owner, id)
  await page.getByRole('tab', { name: 'Plan y productos' }).click()
  // Simulates the second press, which hits the next row once that has moved under the finger.
  await button(page, 'Quitar Uno').evaluate((next) => next.dispatchEvent(new MouseEvent('click', { detail: 2 })))
  await press(page, 'Quitar Dos')
  await page.getByLabel('Quitar Dos').waitFor({ state: 'detached' })
  expect(await page.getByLabel('Quitar Uno').count()).toBe(1)
})

it('A form that the trainer fills in is listed among those of the client', async () => {
  const id = await newClient('Ana')
  const page = await openFile(owner, id)
  await press(page, 'Mostrar')
  await press(page, 'Rellenar')
  await page.getByLabel('¿Fumas?').fill('No')
  await press(page, 'Guardar')
  await press(page, 'Si, enviar')
  await seeSuccess(page, 'Formulario guardado correctamente')
  await page.getByText('(completado por el profesional el').waitFor()
  await press(page, 'Ver resultados')
  const answers = page.getByRole('dialog', { name: 'Formulario Hábitos' }).locator('dt, dd')
  await expect.poll(() => answers.allInnerTexts()).toEqual(['1 -- ¿Cuánto duermes?', '', '2 -- ¿Fumas?', 'No'])
  await expect.poll(() => flawsOf(page)).toEqual([])
})

it('A collaborator sees the owner among the trainers of a client, and cannot assign anybody', async () => {
  const page = await openFile(mate, await newClient('Ana'))
  const trainers = page.locator('.card', { hasText: 'Entrenadores asignados' })
  await expect.poll(() => trainers.getByRole('listitem').allInnerTexts()).toEqual(['Laura Gil'])
  expect(await trainers.getByRole('button').count()).toBe(0)
})
