import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { featuresOf, firstLanding } from '@/both/landing/record'
import { notSetUp } from '@/both/payments/texts'
import { seconds } from '@/server/demo/payments/standIn/books'
import { addCustomer } from '@/server/demo/payments/standIn/catalogue'
import { addInvoice, finalise } from '@/server/demo/payments/standIn/invoices'
import { newSignUp, openShop } from '../../server/payments/shop'
import { testStripe } from '../../server/payments/stripe'
import { testPage } from '../../server/support'
import { follow, press, sees, seeSuccess } from '../gestures'
import { browserTeam, lineFaults } from '../support'
import { flawsOf } from '../walk/flaws'

const stripe = await testStripe('discreet')
const { db, server, owner, collaborator, newOwner, open } = await browserTeam({}, stripe.environment)
const withoutCards = await browserTeam()

const desk = { width: 1280, height: 900 }

const expectRows = (page: Page) => expect.poll(() => page.locator('tbody tr').evaluateAll((rows) =>
  rows.map((row) => [...row.children].map(({ textContent }) => textContent.trim()).filter(Boolean).join(' | '))))

async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  const editor = page.getByRole('dialog')
  for (const [label, text] of Object.entries(fields)) await editor.getByLabel(label).first().fill(text)
}

async function confirmEditor(page: Page, success: string): Promise<void> {
  await press(page, 'Confirmar')
  await seeSuccess(page, success)
}

async function choose(page: Page, row: string, entry: string): Promise<void> {
  await press(page, `Acciones: ${row}`)
  await page.getByRole('menuitem', { name: entry }).click()
}

it('An owner connects his account, makes a plan, a product and a coupon, and reads his sales', async () => {
  await db.professionals.update(owner.id, ({ personalData }) => void (personalData.subdomain = 'vendo'))
  const page = await open(owner, '/planes', desk)
  await press(page, 'Crear plan')
  await page.getByRole('dialog').getByRole('link', { name: 'crea antes tu cuenta de pagos' }).click()
  await page.locator('#stripe-connect').waitFor()
  expect(await flawsOf(page)).toEqual([])
  await page.locator('#stripe-connect').click()
  await page.getByRole('link', { name: 'Crear la cuenta' }).waitFor()

  // The page ignores a return from the payment service that it has not started.
  const form = page.url()
  await page.goto('/pagos?code=foreign&state=guessed')
  await page.locator('#stripe-connect').waitFor()
  expect(await page.getByRole('alert').count()).toBe(0)
  await page.goto(form)
  await follow(page, 'Crear la cuenta')
  await sees(page, '0.00 €')
  expect(new URL(page.url()).search).toBe('')

  await sees(page, 'Sin límite de plazas')
  await press(page, 'Modificar límite de plazas')
  await page.locator('#maxActiveClients').fill('0')
  await press(page, 'Guardar')
  await seeSuccess(page, 'Límite de plazas disponibles actualizado')
  await page.locator('.alert-danger', { hasText: 'Plazas disponibles: 0' }).waitFor()
  await press(page, 'No limitar plazas')
  await seeSuccess(page, 'Límite de plazas disponibles actualizado')

  await follow(page, 'Planes de suscripción')
  await press(page, 'Crear plan')
  await fill(page, { 'Nombre del plan': 'Online', 'Descripción': '<b>Chat</b>', 'Precio': '49,90', 'Perodicidad': '3' })
  await sees(page, 'El cliente pagará 49.90€ cada 3 meses')
  await page.keyboard.press('Escape')
  expect(await flawsOf(page)).toEqual([])
  await confirmEditor(page, 'Plan creado con éxito')
  await choose(page, 'Online', 'Editar')
  expect(await page.getByLabel('Precio').isDisabled()).toBe(true)
  await fill(page, { 'Nombre del plan': 'Trimestral' })
  await press(page, 'Cerrar')
  await press(page, 'Seguir editando')
  await confirmEditor(page, 'Plan editado con éxito')
  await expectRows(page).toEqual(['Trimestral | <b>Chat</b> | 49.9 € | 3 meses'])
  const { paymentsData } = (await db.professionals.get(owner.id))!
  const plan = paymentsData!.products![0]!
  await choose(page, 'Trimestral', 'Mostrar link')
  await sees(page, `${server.address}/checkout-form/vendo?product=${plan.id}`)
  await press(page, 'OK')

  const column = { ...featuresOf([]), plan, name: '', oldPrice: '', recommended: false }
  await db.professionals.update(owner.id, (trainer) =>
    void (trainer.landingInfo = { ...firstLanding('Vendo'), pricing: [column] }))
  await choose(page, 'Trimestral', 'Eliminar')
  await sees(page, 'Está en los precios de tu página web')
  await press(page, 'No, cancelar')

  await follow(page, 'Productos de pago puntual')
  await press(page, 'Crear producto')
  await fill(page, { 'Nombre del producto': 'Consulta', 'Descripción': 'Una hora', 'Precio': '30,50' })
  await page.getByLabel('Visible para todos mis clientes').check()
  await confirmEditor(page, 'Producto creado con éxito')
  await expectRows(page).toEqual(['Consulta | Una hora | 30.50 € | Visible para todos los clientes'])
  await choose(page, 'Consulta', 'Editar')
  await page.getByLabel('No visible por defecto').check()
  await confirmEditor(page, 'Producto editado con éxito')
  await expectRows(page).toEqual(['Consulta | Una hora | 30.50 € | No visible para todos los clientes'])

  await follow(page, 'Cupones')
  await press(page, 'Crear cupón')
  await page.getByLabel('Descuento por cantidad fija').check()
  await fill(page, { 'Nombre del cupón': 'verano 10', 'Cantidad de descuento': '9,90' })
  await fill(page, { 'Fecha de caducidad': '2099-01-10', 'puede ser usado': '50' })
  await press(page, 'Confirmar')
  await sees(page, 'No se admiten espacios')
  expect(await flawsOf(page)).toEqual([])
  await fill(page, { 'Nombre del cupón': 'verano10' })
  await confirmEditor(page, 'Cupón creado con éxito')
  await expectRows(page).toEqual(['VERANO10 | 9.9€ una vez | 0 / 50 | 10-01-2099 01:00 | Activo'])

  const [visitor, signUp, account] = [testPage(server), newSignUp(), paymentsData!.stripe_user_id!]
  const { client_secret } = await visitor.call('createPaymentIntent', account)
  const setupIntent = await stripe.confirmCard(account, client_secret)
  await stripe.retry(() =>
    visitor.call('createSubscriptionIntent', plan, owner.id, signUp, { setupIntent }, 'VERANO10'))
  visitor.close()

  await follow(page, 'Ventas')
  await expectRows(page)
    .toEqual([expect.stringContaining(`40 € | Correcto | Suscripción creada | Ana Sanz (${signUp.email})`)])
  await follow(page, 'Cupones')
  await sees(page, '1 / 50')
  await choose(page, 'VERANO10', 'Eliminar')
  await press(page, 'Si, eliminar')
  await sees(page, 'El cupón se ha eliminado correctamente')
  await expectRows(page).toEqual([])
  expect((await owner.call('stripeCouponList')).data).toEqual([])
})

it('A slow or failing payment service delays only its own figures, and a chat message requests nothing', async () => {
  const seller = await newOwner('Irene')
  const shop = await openShop(stripe, server, seller)
  for (let sale = 0; sale < 16; sale++) {
    const visitor = testPage(server)
    await shop.buy(visitor, 'product', { signUp: newSignUp() })
    visitor.close()
  }
  let asked = 0
  let failing = 'GET /v1/balance'
  stripe.setFaults(({ name }) => {
    asked++
    if (name === 'GET /v1/payouts') return { when: 'before', how: 'hangs' }
    return name === failing ? { when: 'before', how: 'fails' } : undefined
  })

  const page = await open(seller, '/pagos', { ...desk, expected: lineFaults })
  await page.locator('#balance').getByText('El servicio de pagos no responde').waitFor()
  const isSlow = page.locator('#inTransit').getByText('está tardando en responder')
  await isSlow.waitFor()
  // Without a connection the page cannot know.
  await page.context().setOffline(true)
  await isSlow.waitFor({ state: 'hidden' })
  await page.context().setOffline(false)
  await isSlow.waitFor()
  await sees(page, 'Total clientes activos:')
  await page.getByRole('cell', { name: 'Cargo' }).first().waitFor()

  const before = asked
  failing = ''
  await db.professionals.update(seller.id, (trainer) => {
    trainer.notifications = { ...trainer.notifications, chat: true }
    trainer.paymentsData!.maxActiveClients = 30
  })
  await sees(page, 'Limite máximo de plazas: 30')
  await press(page, 'Reintentar')
  await page.locator('#balance .stat-value').waitFor()
  expect(asked - before).toBe(1)

  // If the next page of invoices cannot be loaded, the present one stays.
  await follow(page, 'Facturas')
  await page.getByRole('button', { name: 'Más antiguas' }).waitFor()
  failing = 'GET /v1/invoices'
  await press(page, 'Más antiguas')
  await sees(page, 'El servicio de pagos no responde')
  await expectRows(page).toHaveLength(15)
  failing = ''
  await press(page, 'Reintentar')
  await expectRows(page).toHaveLength(1)
  await press(page, 'Más recientes')
  await expectRows(page).toHaveLength(15)
  expect(await page.locator('.page-actions button').allInnerTexts()).toEqual(['Más antiguas'])

  // An error while loading older sales is shown at the end of the list, where they were requested.
  const [refunded, partly] = shop.desk().all('charge')
  Object.assign(refunded!, { refunded: true, amount_refunded: 4990 })
  Object.assign(partly!, { amount_refunded: 990 })
  shop.desk().all('payment_intent')[0]!.created = seconds('2020-03-05T12:00:00Z')
  const { id: customer } = addCustomer(shop.desk(), {})
  for (let sale = 16; sale < 101; sale++) finalise(shop.desk(), addInvoice(shop.desk(), customer, { total: 1000 }))
  await follow(page, 'Ventas')
  await expectRows(page).toHaveLength(100)
  failing = 'GET /v1/payment_intents'
  await press(page, 'Más antiguos')
  await page.locator('.data-grid ~ * [role=alert]').waitFor()
  failing = ''
  await press(page, 'Reintentar')
  await expectRows(page).toHaveLength(101)
  const oldest = await page.locator('tbody tr').allInnerTexts()
  expect(oldest.slice(-3)).toEqual([
    expect.stringMatching(/Correcto.*\d \S+$/s), expect.stringContaining('Devuelto en parte'),
    expect.stringMatching(/Devuelto\t.*05 Marzo 2020$/s),
  ])

  // The payment pages load less about a client than this list shows.
  await follow(page, 'Clientes')
  await page.getByRole('tab', { name: 'Activos 16' }).waitFor()
})

it('The payment service\'s dashboard replaces the page in a browser that opens no tab for it', async () => {
  const seller = await newOwner('Olga')
  const { account } = await openShop(stripe, server, seller)
  const page = await open(seller, '/pagos')
  await page.evaluate(() => void (window.open = () => null))
  await press(page, 'Modificar datos de transferencias')
  await page.waitForURL(`**/dashboard/${account}#/account`)
})

it('The payment page says if card payments are not set up, and redirects a collaborator', async () => {
  const page = await withoutCards.open(withoutCards.owner, '/pagos', desk)
  await sees(page, notSetUp)
  expect(await page.locator('#stripe-connect').count()).toBe(0)

  await (await open(collaborator, '/pagos')).waitForURL('**/home-profesional')
})
