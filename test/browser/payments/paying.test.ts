import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { hasPlan, notSetUp } from '@/both/payments/texts'
import { openShop } from '../../server/payments/shop'
import { testCards, testStripe } from '../../server/payments/stripe'
import { memberPassword, unique } from '../../server/support'
import { answer, fillAccount, password } from '../clients/wizard'
import { press } from '../gestures'
import { browserTeam, lineFaults, signIn } from '../support'
import { flawsOf } from '../walk/flaws'
import { applyCode, payWith, typeCard } from './cardPage'

const stripe = await testStripe('discreet')
const { db, server, open, newOwner, newClient } = await browserTeam({}, stripe.environment)
const withoutCards = await browserTeam()

async function newShop() {
  const subdomain = unique('vera')
  const owner = await newOwner('Vera')
  await db.professionals.update(owner.id, ({ personalData }) => {
    Object.assign(personalData, { subdomain, fbPixel: '123' })
  })
  return { ...(await openShop(stripe, server, owner)), subdomain }
}

async function signUp(page: Page): Promise<string> {
  const email = `${unique('nora')}@example.com`
  await fillAccount(page, email)
  await answer(page)
  await press(page, 'Finalizar')
  return email
}

const planOf = async (email: string) => (await db.clients.findOne({ 'personalData.email': email }))?.subscriptionData
/** Returns what this document has reported to the trainer's ad account. */
const reported = (page: Page) => page.evaluate(() =>
  (window.fbq?.queue ?? []).map((command) => JSON.stringify(command)).filter((command) => command.includes('track')))
const reportedPurchases = async (page: Page) =>
  (await reported(page)).filter((command) => command.includes('Purchase')).length

it('A visitor pays a plan once, in spite of refused cards, a double press and Back', async () => {
  const { owner, subdomain, plan, charges } = await newShop()
  const page = await open(undefined, `/checkout-pay/${subdomain}/?product=${plan.id}`)
  const email = await signUp(page)
  await page.getByRole('heading', { name: 'Suscribirse a Online' }).waitFor()
  const price = { value: 49.9, currency: 'EUR' }
  await expect.poll(() => reported(page)).toEqual([
    ['track', 'AddToCart', { ...price, contents: [{ id: plan.id, quantity: 1 }] }],
    ['track', 'InitiateCheckout', price],
  ].map((command) => JSON.stringify(command)))
  await press(page, 'Suscribirse')
  await page.getByText('Es necesario introducir el nombre de la tarjeta').waitFor()
  expect(await flawsOf(page)).toEqual([])

  await typeCard(page, testCards.refusedAtOnce)
  await press(page, 'Suscribirse')
  await page.getByRole('alertdialog').getByText('rechazada').waitFor()
  await press(page, 'OK')
  await payWith(page, testCards.refusedAtCharge)
  await page.getByText('No se ha cobrado nada').waitFor()
  expect([charges(), await planOf(email)]).toEqual([[], undefined])

  // A coupon that is replaced while the page is open is not charged by its new terms, and disappears from the page.
  await owner.call('addCouponToStripe', { id: 'MITAD', percent_off: 50, duration: 'once' })
  await applyCode(page, 'mitad')
  await page.getByText('24.95€').waitFor()
  await owner.call('stripeCouponDelete', 'MITAD')
  await owner.call('addCouponToStripe', { id: 'MITAD', percent_off: 5, duration: 'once' })
  await payWith(page, testCards.pays)
  await page.getByText('El cupón introducido no es válido').waitFor()
  await page.getByText('24.95€').waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Suscribirse' }).dblclick()
  await page.getByText('Pago realizado con éxito').waitFor()
  await page.getByText(`Usuario: ${email}`).waitFor()
  await page.getByText('Plan: Online').waitFor()
  expect(await planOf(email)).toMatchObject({ status: 'active', plan_name: 'Online' })

  await expect.poll(() => reportedPurchases(page)).toBe(1)

  await page.goBack()
  await page.getByText('1 de 10').waitFor()
  expect(await page.getByLabel('Crea tu contraseña').inputValue()).toBe('')
  expect(charges()).toEqual([4990])
})

it('Going back from a payment keeps all answers but the password, and without a free place nobody pays', async () => {
  const { owner, subdomain, plan, charges } = await newShop()
  const page = await open(undefined, `/checkout-form/${subdomain}/?product=${plan.id}`)
  const heading = page.getByRole('heading', { name: 'Suscribirse a Online' })
  const hasPixel = () => page.evaluate(() => 'fbq' in window)
  const email = await signUp(page)
  await heading.waitFor()
  await expect.poll(hasPixel).toBe(true)

  await page.goBack()
  await page.getByText('1 de 10').waitFor()
  expect(await hasPixel()).toBe(false)
  expect(await page.getByLabel('Nombre').inputValue()).toBe('Nora')
  await page.getByLabel('Crea tu contraseña').fill('otra clave')
  await page.getByLabel('Acepto los').check()
  await press(page, 'Continuar')
  await page.getByText('9 de 10').waitFor()
  await press(page, 'Finalizar')
  await heading.waitFor()

  await owner.call('modifyMaxActiveClients', 0)
  await payWith(page, testCards.pays)
  await page.getByText('SIN PLAZAS DISPONIBLES').waitFor()
  expect(await db.leads.find({ professionalId: owner.id })).toMatchObject([{ email, plan: { id: plan.id } }])
  expect(charges()).toEqual([])
})

/** Opens the payment as a visitor whose bank asks him to confirm his card, and then the payment. */
async function askedByBank(question: 'Confirmar la tarjeta' | 'Confirmar el pago' = 'Confirmar el pago') {
  const shop = await newShop()
  const page = await open(undefined, `/checkout-pay/${shop.subdomain}/?product=${shop.plan.id}`)
  const email = await signUp(page)
  await payWith(page, testCards.asksTheBank)
  if (question === 'Confirmar el pago') await press(page, 'Confirmar la tarjeta')
  await page.getByRole('button', { name: question }).waitFor()
  return { ...shop, page, email }
}

it('A visitor who has confirmed in his bank\'s app sees on the reloaded page that he has paid', async () => {
  const { page, email, account, desk, charges } = await askedByBank()
  expect(await page.evaluate(() => JSON.stringify({ ...sessionStorage, ...localStorage })))
    .not.toMatch(new RegExp(`_secret_|${password}`))
  await stripe.answerBank(account, desk().all('payment_intent').at(-1)!.client_secret!, 'approved')
  await page.reload()
  await page.getByText('Pago realizado con éxito').waitFor()
  await page.getByText(`Usuario: ${email}`).waitFor()
  await page.getByText('Plan: Online').waitFor()
  expect([charges(), (await planOf(email))?.status]).toEqual([[4990], 'active'])
})

it('An unfinished payment is offered again in its tab and after a sign-in, and can be finished there', async () => {
  const { page, email, subdomain, plan, charges } = await askedByBank()
  await page.goto(`/checkout-form/${subdomain}/?product=${plan.id}`)
  await page.getByText('Tu banco espera que lo confirmes').waitFor()
  expect(await flawsOf(page)).toEqual([])

  // If he starts again in another browser, the first step already says so.
  const other = await open(undefined, `/checkout-form/${subdomain}/?product=${plan.id}`)
  await fillAccount(other, email)
  await other.getByText('Con este email hay un pago sin terminar').waitFor()
  expect(await flawsOf(other)).toEqual([])
  await other.getByRole('link', { name: 'inicia sesión' }).click()
  await signIn(other, email, password)
  await other.getByText('Tu pago no ha terminado').waitFor()
  const third = await open(undefined, '/login-clientes')
  await signIn(third, email, password)
  await third.getByText('Tu pago no ha terminado').waitFor()
  await press(other, 'Volver al pago')
  await press(other, 'Confirmar con mi banco')
  await press(other, 'Confirmar el pago')
  await other.waitForURL('**/opciones-cliente')
  await page.getByText(`Usuario: ${email}`).waitFor()
  await third.waitForURL('**/dashboard-cliente')
  expect(charges()).toEqual([4990])
})

it('An unfinished payment can be cancelled in its tab, and nothing is charged', async () => {
  const { page, email, charges } = await askedByBank()
  await page.reload()
  await press(page, 'No pagar y empezar de nuevo')
  await page.getByText('Este no se ha cobrado').waitFor()
  await press(page, 'OK')
  await page.getByText('1 de 10').waitFor()
  expect([charges(), await db.accounts.count({ emailKey: email })]).toEqual([[], 0])

  const early = await askedByBank('Confirmar la tarjeta')
  await early.page.reload()
  await early.page.getByText('El pago no llegó a hacerse').waitFor()
})

it('A former client signs in from his trainer\'s page, and buys a plan once there is a place', async () => {
  const { owner, subdomain, plan, charges } = await newShop()
  const client = await newClient('Ana', [], { subscriptionData: { status: 'canceled' } }, owner)
  const page = await open(client, `/checkout-form/${subdomain}/?product=${plan.id}`)
  await fillAccount(page, client.email)
  await page.getByRole('link', { name: 'Inicia sesión' }).click()
  await signIn(page, client.email, memberPassword)
  await page.getByRole('heading', { name: 'Suscribirse a Online' }).waitFor()
  await owner.call('modifyMaxActiveClients', 0)
  await payWith(page, testCards.pays)
  await page.getByRole('link', { name: 'Volver a mi cuenta' }).waitFor()
  expect(await db.leads.find({ professionalId: owner.id })).toMatchObject([{ email: client.email }])
  await owner.call('modifyMaxActiveClients', -1)
  await page.goBack()
  await payWith(page, testCards.pays)
  await page.getByText('Pago realizado con éxito').waitFor()
  expect([charges(), (await planOf(client.email))?.status]).toEqual([[4990], 'active'])
})

it('A visitor who never gets the result of his payment is not asked to pay again, and none is reported', async () => {
  const { subdomain, plan, charges } = await newShop()
  const page = await open(undefined, '/login-clientes')
  await page.routeWebSocket(/./, (line) => {
    const isOutcome = /"answer",\d+,"active"/
    line.connectToServer().onMessage((message) => (isOutcome.test(String(message)) ? line.close() : line.send(message)))
  })
  await page.goto(`/checkout-form/${subdomain}/?product=${plan.id}`)
  await signUp(page)
  await payWith(page, testCards.pays)

  // The page gives up only after several reconnections.
  await page.getByText('Parece que algo no ha ido bien en el pago, entra en la app').waitFor({ timeout: 40_000 })
  await page.getByText('Entrar en mi cuenta').waitFor()
  expect([charges(), await reportedPurchases(page)]).toEqual([[4990], 0])
})

it('A client buys a product with a promotion code, once his bank has confirmed the payment', async () => {
  const { owner, charges } = await newShop()
  await owner.call('addCouponToStripe', { id: 'QUINCE', percent_off: 15, duration: 'once' })
  await owner.call('addCouponToStripe', { id: 'MESES', percent_off: 50, duration: 'repeating', duration_in_months: 2 })
  await owner.call('addCouponToStripe', { id: 'CASI', amount_off: 4941, duration: 'once' })
  const page = await open(await newClient('Ana', [], {}, owner), '/productos-cliente', { width: 1280 })
  await page.getByRole('link', { name: 'Lo quiero' }).click()
  await page.getByRole('heading', { name: 'Comprar Consulta' }).waitFor()
  await press(page, 'Volver')
  await page.getByRole('link', { name: 'Lo quiero' }).click()

  // It would leave 0.49 €, which no card can pay.
  await applyCode(page, 'casi')
  await page.getByText('El cupón introducido no es válido').waitFor()
  await applyCode(page, 'quince')
  await page.getByText('42.41€ (pago único)').waitFor()
  await applyCode(page, 'meses')
  await page.getByText('El cupón introducido no es válido').waitFor()

  await payWith(page, testCards.asksTheBank)
  await press(page, 'Confirmar la tarjeta')
  await press(page, 'Rechazar el pago')
  await page.getByText('No se ha cobrado nada').waitFor()
  expect(charges()).toEqual([])
  await press(page, 'Suscribirse')
  await press(page, 'Confirmar la tarjeta')
  await page.getByRole('button', { name: 'Confirmar el pago' }).waitFor()
  // The payment service may mark the invoice as paid only a moment after the bank's confirmation.
  const payments = { data: [{ is_default: true, payment: { payment_intent: { status: 'succeeded' } } }] }
  stripe.setFaults(({ name }) => {
    if (!name.startsWith('GET /v1/invoices/')) return undefined
    stripe.setFaults()
    return { when: 'before', how: { status: 200, body: JSON.stringify({ status: 'open', payments }) } }
  })
  await press(page, 'Confirmar el pago')
  // The page is reloaded while it reports the success, and must not ask for the money again.
  await page.waitForFunction(() => {
    const isTold = document.body.innerText.includes('Pago realizado con éxito')
    if (isTold) location.reload()
    return isTold
  })

  await page.waitForURL('**/opciones-cliente')
  await page.goBack()
  await page.waitForURL('**/productos-cliente')
  await page.goto('/productos-comprados-cliente')
  await page.getByText('42.41€ (QUINCE)').waitFor()
  expect(charges()).toEqual([4241])
})

it('Offline the links to and from a card page show a message, and the page stays open', async () => {
  const { owner } = await newShop()
  const page = await open(await newClient('Ana', [], {}, owner), '/productos-cliente', { expected: lineFaults })
  const product = page.getByRole('link', { name: 'Lo quiero' })
  const heading = page.getByRole('heading', { name: 'Comprar Consulta' })
  // Opened once, since the browser then has the page's files.
  await product.click()
  // Waits for the heading, since both pages have a button "Volver".
  await heading.waitFor()
  await press(page, 'Volver')
  await product.waitFor()
  await page.context().setOffline(true)
  await product.click()
  await page.getByText('Podrás abrir esta pantalla').waitFor()
  await page.context().setOffline(false)
  await product.click()
  await heading.waitFor()
  await page.context().setOffline(true)
  await press(page, 'Volver')
  await page.getByText('Podrás abrir esta pantalla').waitFor()
  await heading.waitFor()
  await page.context().setOffline(false)
  await press(page, 'Volver')
  await product.waitFor()
})

it('Two tabs that pay at once are charged once, and the later one says so', async () => {
  const { owner, subdomain, product, charges } = await newShop()
  const link = `/checkout-pay-addon/${subdomain}/?addon=${product._id}`
  const first = await open(await newClient('Ana', [], {}, owner), link)
  const tabs = [first, await first.context().newPage()]
  await tabs[1]!.goto(link)
  for (const tab of tabs) await typeCard(tab, testCards.pays)
  // After a failure of the payment service, the later tab would report the first one's purchase as its own: the first
  // tab could have been closed.
  stripe.setFaults()

  const told = await Promise.all(tabs.map(async (tab) => {
    await press(tab, 'Suscribirse')
    return tab.getByText(/Pago realizado con éxito|misma compra/).innerText()
  }))
  expect(told.sort()).toEqual([expect.stringContaining('No se te ha cobrado otra vez'), 'Pago realizado con éxito'])
  expect(charges()).toEqual([4990])
})

it('A card page says why it cannot take a payment', async () => {
  const { owner, subdomain, plan, product } = await newShop()
  const link = `/checkout-pay-addon/${subdomain}/?addon=${product._id}`
  await (await withoutCards.open(withoutCards.client, link)).getByText(notSetUp).waitFor()
  await (await open(owner, link)).getByText('Con esta cuenta no puedes comprar').waitFor()
  await (await open(await newClient('Eva'), link)).getByText('Tu cuenta es de otro entrenador').waitFor()
  const paying = await newClient('Pía', [], { subscriptionData: { status: 'active' } }, owner)
  await (await open(paying, `/checkout-pay/${subdomain}/?product=${plan.id}`)).getByText(hasPlan).waitFor()

  const page = await open(await newClient('Ana', [], {}, owner), `${link}x`)
  await page.getByText('Este producto ya no está a la venta').waitFor()
  stripe.setFaults(({ name }) => (name.startsWith('GET /v3') ? { when: 'before', how: 'fails' } : undefined))
  await page.goto(link)
  await page.getByText('No hemos podido conectar con el servicio de pagos').waitFor()
  stripe.setFaults()
  await press(page, 'Reintentar')
  await page.getByLabel('Número de tarjeta').waitFor()
})
