import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { addCustomer } from '@/server/demo/payments/standIn/catalogue'
import { addInvoice, finalise } from '@/server/demo/payments/standIn/invoices'
import { followAccounts } from '@/server/payments/nightly'
import { testMember, testServer, unique } from '../support'
import { type Member, refused } from '../team'
import { hideErrors, openShop, payingTeam, someNights } from './shop'
import { testStripe } from './stripe'

const stripe = await testStripe()
const { server, db, newOwner, newShop, newClient, absentClient, deliverEvents, planOf } = await payingTeam(stripe)

const dataOf = async ({ id }: Member) => (await db.professionals.get(id))!.paymentsData!

async function ownerAt(environment: Record<string, string>) {
  const server = await testServer(environment)
  const owner = await testMember(server, 'professional', 'Laura')
  onTestFinished(() => (owner.close(), server.close()))
  return owner
}

/** Completes the form of the payment service, and returns the address to which the trainer is sent back. */
async function fillInAt(url: string): Promise<URL> {
  const done = url.replace('/authorize?', '/granted?').replace('/onboarding?', '/onboarding/done?')
  return new URL((await fetch(done, { redirect: 'manual' })).headers.get('location')!)
}

describe('A payment account', () => {
  const page = 'https://app.example/pagos'

  it('is connected with a code if the platform has a client id', async () => {
    hideErrors()
    // No random faults: a code works only once, so the trainer would have to start again if the answer was lost.
    stripe.setFaults()
    const owner = await ownerAt({ ...stripe.environment, STRIPE_CLIENT_ID: 'ca_1' })
    const { url } = await owner.call('startAccountConnection', 'estado', `${page}?code=old&state=old`)
    expect(Object.fromEntries(new URL(url).searchParams))
      .toEqual({ 'redirect_uri': page, 'client_id': 'ca_1', 'stripe_user[email]': owner.email, 'state': 'estado' })
    await expect(owner.call('expressAccountConnection', 'old')).rejects.toMatchObject(refused('no lo ha aceptado'))
    await owner.call('expressAccountConnection', (await fillInAt(url)).searchParams.get('code')!)
    expect((await owner.call('stripeCreateLoginLink')).url).toContain(stripe.platform.accounts.at(-1)!.account)
  })

  it('is created only once, and connected as soon as it can charge', async () => {
    const owner = await newOwner('Laura')
    const { url } = await owner.call('startAccountConnection', 'estado', page)
    await expect(owner.call('expressAccountConnection', 'onboarding'))
      .rejects.toMatchObject(refused('todavía no puede cobrar'))
    expect(await owner.call('startAccountConnection', 'estado', page)).toEqual({ url })
    expect((await fillInAt(url)).searchParams.get('state')).toBe('estado')
    await deliverEvents()
    expect((await dataOf(owner)).stripe_user_id).toBe(new URL(url).searchParams.get('account'))
  })

  it('is lost when it disconnects the platform, and a new one starts without its plans, but with credits', async () => {
    const logged = hideErrors()
    const { owner, buy, desk } = await newShop()
    const client = await newClient('Marta', [], {}, owner)
    await buy(client, 'plan')
    const { books, tell } = desk()
    tell('account.application.deauthorized', {})
    await deliverEvents()
    books.isAuthorised = false
    tell('account.updated', {})
    await deliverEvents()
    expect(await dataOf(owner)).toHaveProperty('stripe_user_id')
    expect(await dataOf(owner)).not.toHaveProperty('cannotCharge')

    tell('account.application.deauthorized', {})
    await deliverEvents()
    await expect(owner.call('stripeRetrieveBalance')).rejects.toMatchObject(refused('no hay una cuenta'))
    await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.credit = 990))
    await owner.call('startAccountConnection', 'estado', page)
    expect((await dataOf(owner)).products).toMatchObject([{ removed: true }])
    expect(await planOf(client)).toMatchObject({ status: 'canceled' })
    expect(await planOf(client)).not.toHaveProperty('stripeCustomer')
    const newer = await openShop(stripe, server, owner)
    await newer.buy(client, 'product')
    expect(newer.charges()).toEqual([4990 - 990])
    expect(JSON.stringify(logged.mock.calls)).not.toContain(stripe.environment.STRIPE_SECRET_KEY)
  })

  it('that the service has restricted stays connected, but sells nothing until it can charge again', async () => {
    const sent = vi.spyOn(server.services.mail, 'send').mockResolvedValue()
    onTestFinished(() => sent.mockRestore())
    const { owner, account, desk } = await newShop()
    const { books, tell } = desk()
    const become = async (chargesEnabled: boolean) => {
      books.chargesEnabled = chargesEnabled
      tell('account.updated', {})
      await deliverEvents()
    }
    await Promise.all([become(false), become(false)])
    await expect.poll(() => sent.mock.calls)
      .toMatchObject([[{ to: owner.email, subject: 'Tu cuenta de pagos no puede cobrar' }]])
    await expect(owner.call('createPaymentIntent', account)).rejects.toMatchObject(refused('no acepta pagos'))
    expect(await dataOf(owner)).toMatchObject({ stripe_user_id: account, cannotCharge: true })
    await become(true)
    await owner.call('createPaymentIntent', account)

    for (const chargesEnabled of [false, true]) {
      books.chargesEnabled = chargesEnabled
      await someNights(server, followAccounts)
      expect(!(await dataOf(owner)).cannotCharge, 'no event has come').toBe(chargesEnabled)
    }
  })

  it('cannot be connected if payments are not configured', async () => {
    const owner = await ownerAt({})
    await expect(owner.call('startAccountConnection', 'estado', page))
      .rejects.toMatchObject(refused('no están configurados'))
  })
})

const shop = await newShop()
const { owner } = shop

it('If the payment service does not answer, only the calls that need it have to wait', async () => {
  const hanging = await ownerAt({ ...stripe.environment, STRIPE_TIMEOUT: '1' })
  hideErrors()
  stripe.setFaults(() => ({ when: 'before', how: 'hangs' }))
  const slow = [1, 2, 3, 4].map(() => hanging.call('startAccountConnection', 'estado', 'https://app.example/pagos'))
  expect(await Promise.race([...slow, hanging.call('countAllClients')])).toHaveProperty('activeClientsPay')
  // Calls that need not keep their order are not delayed either, although a page may have only a few of them at once.
  await expect(Promise.race([...slow, hanging.call('deleteClient', 'nobody')]))
    .rejects.toMatchObject(refused('cliente'))
  await Promise.all(slow.map((each) => expect(each).rejects.toMatchObject(refused('no responde'))))
})

it('Counting clients does not change the trainer\'s record, and their limit is a whole number', async () => {
  const counted = await newOwner('Laura')
  for (const subscriptionData of [
    {}, { status: 'trialing' }, { status: 'past_due' }, { status: 'canceled' }, { archived: true },
  ]) {
    await absentClient('Ana', [], { subscriptionData }, counted)
  }
  const before = await db.professionals.get(counted.id)
  expect(await counted.call('countAllClients')).toEqual({ activeClientsPay: 2, activeClientsGuest: 1, heldPlaces: 0 })
  expect(await db.professionals.get(counted.id)).toEqual(before)
  for (const [typed, isFree] of [['3', false], [' 4 ', true], ['0', false], [-1, true]] as const) {
    await counted.call('modifyMaxActiveClients', typed)
    expect(await counted.call('checkVacancies', counted.id), String(typed)).toBe(isFree)
    // Without a free place nobody can be invited, since the sign-up would be refused.
    const eva = { type: 'client', email: `${unique('eva')}@example.com`, name: 'Eva', surname: 'Gil' } as const
    const invitation = counted.call('addGuest', eva)
    if (isFree) await invitation
    else await expect(invitation).rejects.toMatchObject(refused('plazas libres'))
  }
})

it('A plan is created at the payment service in cents, and later only its texts can change', async () => {
  const plan = await owner.call('addSubscriptionPlan', {
    name: 'Trimestral', description: 'Todo', price: 19.99, frecuency: '3',
  })
  const changed = { ...plan, name: 'Otro', price: 1, stripePlan: 'price_mine' }
  const renamed = await owner.call('updateSubscriptionPlan', changed)
  const { stripePlan, stripeProduct } = renamed
  expect(renamed).toEqual({ ...plan, name: 'Otro', stripePlan, stripeProduct })
  expect((await dataOf(owner)).products?.at(-1)).toEqual(renamed)
  expect(shop.desk().get('price', stripePlan))
    .toMatchObject({ unit_amount: 1999, recurring: { interval_count: 3 }, product: stripeProduct })
  const namesOnInvoices = [plan, renamed].map((each) => shop.desk().get('product', each.stripeProduct).name)
  expect(namesOnInvoices).toEqual(['Trimestral', 'Otro'])
})

it('A coupon can be created from the texts of a form, listed and deleted', async () => {
  // No random faults: if the first answer was lost, the retry would say that the coupon exists already.
  stripe.setFaults()
  const form = {
    id: 'verano10', percent_off: '10', duration: 'repeating', duration_in_months: '3', max_redemptions: '50',
  } as const
  await owner.call('addCouponToStripe', form)
  await expect(owner.call('addCouponToStripe', form)).rejects.toMatchObject(refused('Ya tienes un cupón'))
  const coupon = { id: 'VERANO10', percent_off: 10, duration: 'repeating', duration_in_months: 3 }
  expect((await owner.call('stripeCouponList')).data)
    .toEqual([{ ...coupon, max_redemptions: 50, times_redeemed: 0, valid: true }])
  expect(await owner.call('checkStripePromoCode', 'VERANO10', shop.account)).toEqual(coupon)
  await owner.call('stripeCouponDelete', 'VERANO10')
  expect((await owner.call('stripeCouponList')).data).toEqual([])
})

const plan = { name: 'Plan', description: 'Todo', price: 30, frecuency: '1' }
const coupon = { id: 'CODIGO', duration: 'once', percent_off: '10' }

it.each([
  ['modifyMaxActiveClients', [''], 'número de plazas'],
  ['modifyMaxActiveClients', ['2.5'], 'número de plazas'],
  ['addSubscriptionPlan', [{ ...plan, price: 0.99 }], 'El precio'],
  ['addSubscriptionPlan', [{ ...plan, price: 1.005 }], 'El precio'],
  ['addSubscriptionPlan', [{ ...plan, frecuency: '1.5' }], 'periodicidad'],
  ['addAddonProduct', [{ ...plan, price: '-5', visibleAllClients: 'true' }], 'El precio'],
  ['addAddonProduct', [{ ...plan, price: '0.49', visibleAllClients: 'true' }], '0,50 €'],
  ['addCouponToStripe', [{ ...coupon, percent_off: '101' }], 'El descuento'],
  ['addCouponToStripe', [{ ...coupon, duration: 'repeating' }], 'cuántos meses'],
  ['addCouponToStripe', [{ ...coupon, redeem_by: 1000 }], 'ya ha pasado'],
  ['addCouponToStripe', [{ ...coupon, id: 'A/B' }], 'solo admite'],
  ['checkStripePromoCode', ['', shop.account], 'no es válido'],
  ['createPaymentIntent', [stripe.platform.open().account], 'no acepta pagos'],
])('%s refuses %j', async (name, args, reason) => {
  await expect(owner.connection.call(name, args)).rejects.toMatchObject(refused(reason))
})

it('Invoices can be paged in both directions, and "more" always means older ones', async () => {
  const { id: customer } = addCustomer(shop.desk(), {})
  for (let total = 1; total <= 20; total++) addInvoice(shop.desk(), customer, { total })
  const newest = await owner.call('stripeInvoicesList', false, false)
  const oldest = await owner.call('stripeInvoicesList', false, newest.data.at(-1)!.id)
  expect([newest.has_more, oldest.has_more, oldest.data.map(({ total }) => total)])
    .toEqual([true, false, [5, 4, 3, 2, 1]])
  expect(await owner.call('stripeInvoicesList', true, oldest.data[0]!.id)).toEqual(newest)
})

it('Payments older than the newest hundred can be read too', async () => {
  const seller = await newShop()
  const desk = seller.desk()
  const { id: customer } = addCustomer(desk, {})
  for (let cents = 101; cents > 0; cents--) finalise(desk, addInvoice(desk, customer, { total: 1000 + cents }))
  const { data } = await seller.owner.call('stripePaymentIntentsList')
  expect((await seller.owner.call('stripePaymentIntentsList', data.at(-1)!.id)).data).toMatchObject([{ amount: 1101 }])
})

it('A refund is shown with a Spanish description instead of that of the payment service', async () => {
  shop.desk().add({
    ...shop.desk().head('balance_transaction', 'txn'), type: 'refund', reporting_category: 'refund',
    amount: -4990, fee: 0, net: -4990, description: 'REFUND FOR CHARGE (Subscription update)', available_on: 0,
  })
  expect((await owner.call('stripeBalanceTransactionsList')).data)
    .toMatchObject([{ type: 'refund', amount: -4990, description: 'Devolución' }])
})
