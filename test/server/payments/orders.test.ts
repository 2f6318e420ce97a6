import { setTimeout as pause } from 'node:timers/promises'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import type { Refusal } from '@/both/platform/caller'
import { daysFromNow } from '@/server/demo/days'
import type { Request } from '@/server/demo/payments/standIn/api'
import { addCoupon } from '@/server/demo/payments/standIn/catalogue'
import { authenticate } from '@/server/demo/payments/standIn/invoices'
import type { Fault } from '@/server/demo/payments/standIn/standIn'
import { memberPassword, testPage, testServer } from '../support'
import { longAgo, refused } from '../team'
import { hideErrors, newSignUp, payingTeam, type Purchase, sweep } from './shop'
import { testCards, testStripe } from './stripe'

/** Whatever happens, a purchase must end with one charge at the payment service and one delivery, or with neither. */

const stripe = await testStripe()
const {
  server, db, insert, newShop, newClient, visitor, deliverOrderEvents: deliverEvents, planOf, collaborator, route,
  client: foreignClient,
} = await payingTeam(stripe, { STRIPE_TIMEOUT: '2' })

const done = { plan: 'active', product: 'paid' }
const once = { charges: [4990], purchases: 1, subscriptionsOrInvoicesLeft: 0 }
const neither = { charges: [], purchases: 0, subscriptionsOrInvoicesLeft: 0 }

async function scene(kind: 'plan' | 'product', who: 'visitor' | 'client') {
  const shop = await newShop()
  const signUp = who === 'visitor' ? newSignUp() : undefined
  const member = signUp ? undefined : await newClient('Marta', [], {}, shop.owner)
  const page = member ?? visitor()
  const email = signUp?.email ?? member!.email
  const record = () => db.clients.findOne({ 'personalData.email': email })
  const fillIn = (more?: Purchase) => shop.fillIn(page, kind, { signUp, ...more })
  return {
    shop, page, signUp, record, fillIn,
    buy: async (more?: Purchase) => (await fillIn(more))(),
    account: () => db.accounts.findOne({ emailKey: email }),
    age: () => db.orders.updateAll({ teamId: shop.owner.id }, (order) => void (order.createdAt = longAgo)),
    async outcome() {
      const { purchasedAddons = [], stripeSubscription } = (await record())?.subscriptionData ?? {}
      const stray = shop.desk().all('subscription')
        .filter(({ id, status }) => id !== stripeSubscription && status !== 'incomplete_expired')
      const payable = shop.desk().all('invoice').filter(({ status }) => status === 'open')
      return {
        charges: shop.charges(),
        purchases: purchasedAddons.length + (stripeSubscription ? 1 : 0),
        subscriptionsOrInvoicesLeft: stray.length + payable.length,
      }
    },
  }
}

const faultAt = (request: RegExp, when: Fault['when'], how: Fault['how']) =>
  stripe.setFaults(({ name }) => (request.test(name) ? { when, how } : undefined))

const secretIn = (answer: string | { confirm: string }) => (typeof answer === 'object' ? answer.confirm : answer)

describe.each([
  ['plan', 'visitor'], ['plan', 'client'], ['product', 'visitor'], ['product', 'client'],
] as const)('A %s that a %s buys', (kind, who) => {
  it('is charged only once for a double click, a later click and all events', async () => {
    const { fillIn, outcome } = await scene(kind, who)
    const press = await fillIn()
    expect(await Promise.all([press(), press(), deliverEvents()])).toEqual([done[kind], done[kind], undefined])
    await deliverEvents()
    expect(await press()).toBe(done[kind])
    expect(await outcome()).toEqual(once)
  })

  it('is charged only once if it is bought in two tabs at the same moment', async () => {
    // No random faults: after one, a tab opens a new card set-up. As purchases take no time here, it could be newer
    // than the purchase of the other tab, and buy once more.
    stripe.setFaults()
    const { fillIn, outcome } = await scene(kind, who)
    const [one, other] = [await fillIn(), await fillIn()]
    const answers = await Promise.all([one(), other()].map((answer) => answer.catch(({ reason }: Refusal) => reason)))
    expect(answers).toContain(done[kind])
    // The service decides which tab pays. The other one gets the same result, or is told that it was not charged.
    expect(answers).toContainEqual(expect.stringMatching(`${done[kind]}|[Nn]o se (te )?ha cobrado`))
    expect(await outcome()).toEqual(once)
  })

  it('leaves nothing behind after a refused card, and can then be bought with a valid one', async () => {
    const { fillIn, buy, outcome, account } = await scene(kind, who)
    const press = await fillIn({ card: testCards.refusedAtCharge })
    for (const _ of ['first', 'again']) await expect(press())
      .rejects.toMatchObject(refused('La tarjeta ha sido rechazada'))
    expect(await outcome()).toEqual(neither)
    expect(!!(await account())).toBe(who === 'client')
    expect(await buy()).toBe(done[kind])
    expect(await outcome()).toEqual(once)
  })

  it('needs no second confirmation from a buyer who has just confirmed his card', async () => {
    const { buy, outcome } = await scene(kind, who)
    expect(await buy({ card: testCards.asksOnce })).toBe(done[kind])
    expect(await outcome()).toEqual(once)
  })

  it('waits for the bank, and is delivered only if the bank approves', async () => {
    const { shop, fillIn, outcome } = await scene(kind, who)
    const denied = await fillIn({ card: testCards.asksTheBank })
    await stripe.answerBank(shop.account, secretIn(await denied()), 'denied')
    await expect(denied()).rejects.toMatchObject(refused('El banco no ha confirmado'))
    expect(await outcome()).toEqual(neither)

    const approved = await fillIn({ card: testCards.asksTheBank })
    const secret = secretIn(await approved())
    await Promise.all([deliverEvents(), sweep(server)])
    expect(await outcome()).toMatchObject({ charges: [], purchases: 0 })
    await stripe.answerBank(shop.account, secret, 'approved')
    // The buyer's page is closed by now, so the event has to be enough.
    await deliverEvents()
    expect(await outcome()).toEqual(once)
  })

  it('is not charged again if the buyer never got the answer to the first payment', async () => {
    hideErrors()
    const { buy, fillIn, outcome } = await scene(kind, who)
    stripe.setFaults(({ name }) => {
      if (name.endsWith('/pay')) stripe.setFaults(() => ({ when: 'before', how: 'cuts' }))
      return name.endsWith('/pay') ? { when: 'after', how: 'cuts' } : undefined
    })
    expect(await buy()).toBe('pending')
    stripe.setFaults()
    await deliverEvents()
    const again = await fillIn()
    expect(await again()).toBe(done[kind])
    await expect(again()).rejects.toMatchObject(refused('misma compra'))
    expect(await outcome()).toEqual(once)
  })
})

it.runIf(process.env.TEST_DATABASE_URL).each([
  ['one press', true], ['two tabs', false],
])('Two servers that get %s at the same moment charge only once', async (_, isSameSetup) => {
  hideErrors()
  const second = await testServer(stripe.environment)
  const there = testPage(second)
  onTestFinished(() => (there.close(), second.close()))
  if (!isSameSetup) stripe.setFaults()
  for (const kind of ['plan', 'product'] as const) {
    const { fillIn, outcome } = await scene(kind, 'visitor')
    const one = await fillIn()
    const other = isSameSetup ? one : await fillIn()
    const answers = await Promise.allSettled([one(), other(there), sweep(second)])
    expect(answers).toContainEqual({ status: 'fulfilled', value: done[kind] })
    expect(await outcome()).toEqual(once)
  }
})

it.each([
  ['answered', 'paid'], ['not answered yet', 'pending'],
])('A repeated payment that another server has %s gets the same answer', async (_, answer) => {
  hideErrors()
  const { fillIn, outcome } = await scene('product', 'client')
  const press = await fillIn()
  if (answer === 'pending') faultAt(/pay$/, 'before', 'cuts')
  expect(await press()).toBe(answer)
  // As if this server had looked for the order just before it was stored.
  vi.spyOn(Object.getPrototypeOf(db.orders), 'get').mockResolvedValueOnce(undefined)
  expect(await press()).toBe(answer)
  stripe.setFaults()
  expect(await press()).toBe('paid')
  expect(await outcome()).toEqual(once)
})

describe('An order that was left open', () => {
  it.each<[string, Fault['how']]>([
    ['no answer', 'hangs'],
    ['an answer that never ends', 'trickles'],
    ['an answer that would fill the memory', { status: 200, body: `${' '.repeat(17e6)}{}` }],
    ['a proxy\'s page that names no error', { status: 404, body: '{}' }],
  ])('by %s after the charge is pending, until a sweep delivers it', async (_, how) => {
    hideErrors()
    const { buy, outcome } = await scene('product', 'visitor')
    // The service's package retries once, and waiting for one timeout is enough.
    let tries = 0
    stripe.setFaults(({ name }) =>
      (name.endsWith('/pay') ? { when: 'after', how: how === 'hangs' && !tries++ ? 'cuts' : how } : undefined))
    expect(await buy()).toBe('pending')
    expect(await outcome()).toMatchObject({ charges: [4990], purchases: 0 })
    stripe.setFaults()
    await sweep(server)
    expect(await outcome()).toEqual(once)
  })

  it('by an error before its customer was created continues at the next click', async () => {
    hideErrors()
    const { fillIn, outcome } = await scene('plan', 'visitor')
    const press = await fillIn()
    faultAt(/POST .*customers$/, 'before', 'fails')
    expect(await press()).toBe('pending')
    stripe.setFaults()
    expect(await press()).toBe('active')
    expect(await outcome()).toEqual(once)
  })

  it('by an error after the charge is delivered at once, although the service repeats the error', async () => {
    hideErrors()
    const { buy, outcome } = await scene('product', 'visitor')
    faultAt(/pay$/, 'after', 'fails')
    expect(await buy()).toBe('paid')
    expect(await outcome()).toEqual(once)
  })

  it.each([/attach$/, /POST .*subscriptions$/, /pay$/])('by an error of %s ends, and can be retried', async (step) => {
    hideErrors()
    const { buy, outcome } = await scene('plan', 'visitor')
    faultAt(step, step.test('/pay') ? 'before' : 'after', 'fails')
    await expect(buy()).rejects.toMatchObject(refused('No se ha cobrado nada'))
    expect(await outcome()).toEqual(neither)
    stripe.setFaults()
    expect(await buy()).toBe('active')
    expect(await outcome()).toEqual(once)
  })

  it.each([
    ['before its charge', 'product', /pay$/, 'before', neither],
    ['as a draft', 'product', /finalize$/, 'before', neither],
    ['with a subscription that it never heard of', 'plan', /POST .*subscriptions$/, 'after', neither],
    ['after its charge', 'plan', /pay$/, 'after', once],
  ] as const)('%s for too long is settled, and not charged later', async (_, kind, request, when, expected) => {
    hideErrors()
    const { buy, outcome, age } = await scene(kind, 'visitor')
    faultAt(request, when, 'cuts')
    expect(await buy()).toBe('pending')
    stripe.setFaults()
    await age()
    await sweep(server)
    expect(await outcome()).toEqual(expected)
  })

  it.each([
    ['and given up', true], ['and is just being given up', false],
  ])('%s is never charged, even if the service creates its free first month late', async (_, isGivenUp) => {
    hideErrors()
    const { shop, buy, outcome, age } = await scene('plan', 'client')
    addCoupon(shop.desk(), { id: 'GRATIS', percent_off: 100, duration: 'once' })
    let late: Request | undefined
    stripe.setFaults((request) => {
      if (!/POST .*subscriptions$/.test(request.name)) return undefined
      late = request
      return { when: 'before', how: 'cuts' }
    })
    expect(await buy({ coupon: 'GRATIS' })).toBe('pending')
    await age()
    // The service answers as before the late subscription was created.
    const none = { status: 200, body: '{"object":"list","data":[]}' }
    stripe.setFaults((request) => (/GET .*subscriptions$/.test(request.name) ? { when: 'after', how: none } : undefined))
    if (isGivenUp) await sweep(server)
    const { name, headers, form: body } = late!
    const { 'authorization': key, 'stripe-account': account } = headers as Record<string, string>
    const made = await fetch(stripe.platform.address + name.replace('POST ', ''), {
      method: 'POST', body, headers: { 'Authorization': key!, 'Stripe-Account': account! },
    })
    expect(await made.json()).toMatchObject({ status: 'active' })
    // The only event that the service sends for a subscription that is free at first.
    const paid = stripe.events.all.find((event) => event.account === account && event.type === 'invoice.paid')
    expect(await stripe.events.post(route, paid!)).toBe(200)
    expect(shop.desk().all('subscription')).toMatchObject([{ status: 'canceled' }])
    expect(await outcome()).toMatchObject({ charges: [], purchases: 0 })
  })

  it('at the bank can no longer be confirmed once another card has paid', async () => {
    const { shop, buy, outcome } = await scene('product', 'visitor')
    const secret = secretIn(await buy({ card: testCards.asksTheBank }))
    expect(await buy()).toBe('paid')
    expect(await stripe.answerBank(shop.account, secret, 'approved'))
      .toMatchObject({ error: { code: 'payment_intent_unexpected_state' } })
    expect(await outcome()).toEqual(once)
  })

  it('is delivered if the bank confirms it while it is being cancelled', async () => {
    hideErrors()
    const { shop, buy, outcome, age } = await scene('plan', 'client')
    await buy({ card: testCards.asksTheBank })
    await age()
    stripe.setFaults(({ name }) => {
      if (name.endsWith('/void')) authenticate(shop.desk(), shop.desk().all('payment_intent').at(-1)!, true)
      return undefined
    })
    await sweep(server)
    expect(await outcome()).toEqual(once)
  })

  it('reserves the visitor\'s place and address, and prevents a client from being deleted', async () => {
    const { shop, buy, signUp } = await scene('plan', 'visitor')
    await shop.owner.call('modifyMaxActiveClients', '1')
    await buy({ card: testCards.asksTheBank })
    await expect(shop.buy(visitor(), 'plan', { signUp: newSignUp() })).rejects.toMatchObject(refused('plazas libres'))
    const other = visitor()
    await other.call('userSignup', signUp!.email, signUp!.password)
    await expect(other.call('createProfessional', 'Negocio de Ana'))
      .rejects.toMatchObject(refused('pago tuyo en curso'))

    const leaving = await newClient('Eva', [], { subscriptionData: { archived: true } }, shop.owner)
    await shop.buy(leaving, 'product', { card: testCards.asksTheBank })
    await expect(shop.owner.call('deleteClient', leaving.id)).rejects.toMatchObject(refused('pago en curso'))
  })

  it.each(['visitor', 'client'] as const)('of a %s ends if the payment account has been disconnected', async (who) => {
    hideErrors()
    const sent = vi.spyOn(server.services.mail, 'send').mockResolvedValue()
    onTestFinished(() => sent.mockRestore())
    const { shop, fillIn, account, age } = await scene('plan', who)
    const press = await fillIn({ card: testCards.asksTheBank })
    await press()
    const { email } = (await account())!
    const isOpen = async () => !!(await db.orders.count({ teamId: shop.owner.id, state: 'open' }))

    await age()
    faultAt(/invoices/, 'before', { status: 403, body: '{"error":{"type":"invalid_request_error"}}' })
    await sweep(server)
    expect(await isOpen(), 'while the account itself answers').toBe(true)
    stripe.setFaults()

    shop.desk().books.isAuthorised = false
    await sweep(server)
    expect([await isOpen(), !!(await account())]).toEqual([false, who === 'client'])
    expect(await press(), 'nobody may be told that nothing was charged').toBe('pending')
    await expect.poll(() => sent.mock.calls.flat().filter(({ to }) => to === shop.owner.email))
      .toMatchObject([{ text: expect.stringContaining(email) as string }])
  })

  it('is avoided if the service no longer knows the client: he becomes a new customer', async () => {
    const shop = await newShop()
    const client = await newClient('Eva', [], { subscriptionData: { stripeCustomer: 'cus_gone' } }, shop.owner)
    expect(await shop.buy(client, 'plan')).toBe('active')
    expect(await planOf(client)).toMatchObject({ stripeCustomer: shop.desk().books.ledger[0]!.customer })
  })

  it('ends if its customer is deleted at the service during the payment', async () => {
    const { shop, buy } = await scene('plan', 'client')
    const { books } = shop.desk()
    stripe.setFaults(({ name }) => {
      if (name.endsWith('/attach')) books.records = books.records.filter(({ object }) => object !== 'customer')
      return undefined
    })
    await expect(buy()).rejects.toMatchObject(refused('no lo ha aceptado'))
  })

  it.each([{ archived: true }, { status: 'canceled' }])('takes a place for a client who had none: %o', async (left) => {
    const shop = await newShop()
    const comeBack = () => newClient('Eva', [], { subscriptionData: left }, shop.owner)
    const [first, second, guest] = [await comeBack(), await comeBack(), await newClient('Ana', [], {}, shop.owner)]
    await shop.owner.call('modifyMaxActiveClients', '2')
    expect(await shop.buy(first, 'plan', { card: testCards.asksTheBank })).toHaveProperty('confirm')
    await expect(shop.buy(second, 'plan')).rejects.toMatchObject(refused('plazas libres'))
    expect([await shop.buy(second, 'product'), await shop.buy(guest, 'plan')]).toEqual(['paid', 'active'])
  })

  it('for the last place blocks other visitors, but not the same one when he starts again', async () => {
    const { shop, page, signUp, buy, outcome } = await scene('plan', 'visitor')
    await shop.owner.call('modifyMaxActiveClients', '1')
    await buy({ card: testCards.asksTheBank })
    const findsPlace = (email: string) => page.call('checkVacancies', shop.owner.id, email)
    expect([await findsPlace(newSignUp().email), await findsPlace(signUp!.email.toUpperCase())]).toEqual([false, true])
    expect(await shop.owner.call('countAllClients')).toMatchObject({ activeClientsPay: 0, heldPlaces: 1 })
    expect(await buy()).toBe('active')
    expect(await outcome()).toEqual(once)
  })

  it('under somebody else\'s address does not delay that person\'s own payment', async () => {
    hideErrors()
    const { shop, fillIn, signUp } = await scene('product', 'visitor')
    const press = await fillIn()
    const strange = await shop.fillIn(visitor(), 'product', { signUp: { ...signUp!, password: 'otra contraseña' } })
    faultAt(RegExp(strange.setup.setupIntent.id), 'before', 'hangs')
    const late = strange().catch(() => 'late')
    expect(await Promise.race([press(), late])).toBe('paid')
    await late
  })

  it('contains no password and no secret', async () => {
    const { fillIn, signUp } = await scene('plan', 'visitor')
    const press = await fillIn({ card: testCards.asksTheBank })
    const secrets = [signUp!.password, press.setup.setupIntent.client_secret, secretIn(await press())]
    const stored = JSON.stringify([
      await db.orders.find({}), await server.services.database.query('SELECT * FROM calls'),
    ])
    expect(stored).toContain(signUp!.email)
    expect(secrets.filter((secret) => stored.includes(secret))).toEqual([])
  })
})

describe('A purchase', () => {
  it('turns a visitor into a client who can sign in, and whose plan is ready to be started', async () => {
    const { shop, buy, signUp, record } = await scene('plan', 'visitor')
    addCoupon(shop.desk(), { id: 'VEINTE', amount_off: 2000, currency: 'eur', duration: 'once' })
    await buy({ coupon: 'veinte' })
    await deliverEvents()
    expect(shop.charges()).toEqual([2990])
    expect(await record()).toMatchObject({
      personalData: { name: 'Ana' },
      subscriptionData: {
        professionalId: shop.owner.id, status: 'active', planActive: false, coupon: { id: 'VEINTE', amount_off: 2000 },
        plan_name: 'Online', plan_price: 49.9, plan_frecuency: '1',
        stripeCustomer: shop.desk().books.ledger[0]!.customer,
      },
    })
    await expect(visitor().signIn(signUp!.email, signUp!.password)).resolves.toHaveProperty('token')
  })

  it.each([
    [{ percent_off: 15 }, [4241], '42.41'],
    // The service itself would round to 32.43.
    [{ percent_off: 35 }, [3244], '32.44'],
    [{ amount_off: 6000, currency: 'eur' }, [], '0.00'],
  ])('with the coupon %o costs what the page has shown', async (terms, charges, newPrice) => {
    const { shop, buy, record } = await scene('product', 'client')
    addCoupon(shop.desk(), { id: 'MENOS', duration: 'once', ...terms })
    expect(await buy({ coupon: 'MENOS' })).toBe('paid')
    expect(shop.charges()).toEqual(charges)
    expect((await record())!.subscriptionData).toMatchObject({
      unreadPurchases: true,
      purchasedAddons: [{ name: 'Consulta', price: '49.90', newPrice, coupon: { id: 'MENOS' } }],
    })
  })

  it.each(['plan', 'product'] as const)('keeps a single-use coupon after a refused card: a %s', async (kind) => {
    // No random faults, since the server tries only once to give the coupon back.
    stripe.setFaults()
    const { shop, buy } = await scene(kind, 'visitor')
    addCoupon(shop.desk(), { id: 'TUYO', percent_off: 50, duration: 'once', max_redemptions: 1 })
    await expect(buy({ coupon: 'TUYO', card: testCards.refusedAtCharge })).rejects.toMatchObject(refused('rechazada'))
    expect(await buy({ coupon: 'TUYO' })).toBe(done[kind])
    expect(shop.charges()).toEqual([2495])
    await expect(buy({ coupon: 'TUYO', signUp: newSignUp() })).rejects.toMatchObject(refused('cupón'))
  })

  it('can be repeated on a new page, for the same customer', async () => {
    const { shop, buy, outcome } = await scene('product', 'client')
    await buy()
    await pause(5)
    await buy()
    expect(await outcome()).toMatchObject({ charges: [4990, 4990], purchases: 2 })
    const [first, second] = shop.desk().books.ledger
    expect(first!.customer).toBe(second!.customer)
  })

  it('of a withdrawn plan ends its offer, and brings an archived client back to her classes', async () => {
    const shop = await newShop()
    const session = { team: shop.owner.id, date: daysFromNow(2), title: 'Pilates', public: true, participants: [] }
    const lostPlaces = [await insert('liveSessions', session)]
    const guest = await newClient('Eva', [], { subscriptionData: { archived: true, lostPlaces } }, shop.owner)
    await shop.owner.call('sendPlanToActiveGuest', guest.id, shop.plan.id)
    await shop.owner.call('updateRemovedPlanField', shop.plan.id)
    await insert('calEvents', { clientId: guest.id, type: 'workout', date: daysFromNow(-3), completed: false })
    await shop.buy(guest, 'plan')
    expect(await planOf(guest)).toMatchObject({ status: 'active', offeredPlans: [], waitingForOfferedPlan: false })
    expect(await planOf(guest)).not.toHaveProperty('archived')
    expect(await db.liveSessions.get(lostPlaces[0]!)).toMatchObject({ participants: [guest.id] })
    await expect.poll(async () => (await planOf(guest)).compliance.week).toBe(0)
  })
})

describe('Before any charge', () => {
  type Scene = Awaited<ReturnType<typeof scene>>
  const couponed = (terms: object) => ({ shop, buy }: Scene) => {
    addCoupon(shop.desk(), { id: 'CODIGO', percent_off: 10, duration: 'once', ...terms })
    return buy({ coupon: 'CODIGO' })
  }
  /** Buys with the terms of an earlier coupon with the same code, as the page has shown them. */
  const remade = (kind: 'plan' | 'product', shown?: object) => async ({ shop, page, signUp, fillIn }: Scene) => {
    const terms = { percent_off: 10, duration: 'once' } as const
    const { id } = addCoupon(shop.desk(), { id: 'CODIGO', ...terms })
    const { setup } = await fillIn()
    return stripe.retry<unknown>(() => (kind === 'plan'
      ? page.call('createSubscriptionIntent', shop.plan, shop.owner.id, signUp, setup, id, { ...terms, ...shown })
      : page.call('createInvoiceAddonIntent', shop.product, shop.owner.id, setup, { id }, '24.95', signUp)))
  }

  it.each<[string, (at: Scene) => Promise<unknown>, string]>([
    ['a trainer', ({ shop }) => shop.buy(collaborator, 'product'), 'Con esta cuenta'],
    ['another trainer\'s client', ({ shop }) => shop.buy(foreignClient, 'product'), 'Con esta cuenta'],
    ['a visitor without answers', ({ buy }) => buy({ signUp: undefined }), 'formulario de registro'],
    ['an address in use', ({ buy }) => buy({
      signUp: { ...newSignUp(), email: foreignClient.email },
    }), 'Ya existe una cuenta'],
    [
      'an address in use, with its password',
      ({ buy }) => buy({ signUp: { ...newSignUp(), email: foreignClient.email, password: memberPassword } }),
      'Ya existe una cuenta',
    ],
    ['a full studio', ({ shop, buy }) => shop.owner.call(
      'modifyMaxActiveClients', '0',
    ).then(() => buy()), 'plazas libres'],
    ['a removed product', ({ shop, buy }) => shop.owner.call(
      'daleteAddonProduct', shop.product._id,
    ).then(() => buy()), 'ya no está a la venta'],
    ['a price that was not shown', ({ shop, buy }) => Object.assign(
      shop.product, { price: '1' },
    ) && buy(), 'ha cambiado'],
    ['a repeating coupon', couponed({ duration: 'repeating', duration_in_months: 2 }), 'cupón'],
    ['an expired coupon', couponed({ redeem_by: 1 }), 'cupón'],
    ['a used-up coupon', couponed({ max_redemptions: 1, times_redeemed: 1 }), 'cupón'],
    ['a coupon that somebody else has used up meanwhile', (at) => {
      stripe.setFaults(({ name }) => {
        if (name.endsWith('/attach')) at.shop.desk().get('coupon', 'CODIGO').times_redeemed = 1
        return undefined
      })
      return couponed({ max_redemptions: 1 })(at)
    }, 'El cupón introducido no es válido'],
    [
      'a coupon that leaves too little for a card',
      couponed({ percent_off: null, amount_off: 4941, currency: 'eur' }), 'cupón',
    ],
    ['a plan\'s coupon that takes off less than was shown', remade('plan', { percent_off: 50 }), 'cupón'],
    ['a plan\'s coupon that ends sooner than was shown', remade('plan', { duration: 'forever' }), 'cupón'],
    ['a product\'s coupon that takes off less than was shown', remade('product'), 'cupón'],
    ['a code that is a path', ({ buy }) => buy({ coupon: '..' }), 'cupón'],
    ['a card that was never confirmed', ({ shop, page, signUp }) => stripe.retry(async () => {
      const { client_secret } = await page.call('createPaymentIntent', shop.account)
      const setupIntent = { id: client_secret.split('_secret_')[0]!, client_secret }
      return page.call('createSubscriptionIntent', shop.plan, shop.owner.id, signUp, { setupIntent })
    }), 'comprobar la tarjeta'],
    ['somebody else\'s card', async ({ fillIn }) => {
      const press = await fillIn()
      press.setup.setupIntent.client_secret = 'guessed'
      return press()
    }, 'comprobar la tarjeta'],
    ['a plan that costs more at the service', ({ shop, page, signUp }) => {
      shop.desk().get('price', shop.plan.stripePlan).unit_amount += 2
      return shop.buy(page, 'plan', { signUp })
    }, 'El importe no coincide'],
    ['a second plan', async ({ shop }) =>
      shop.buy(await newClient('Eva', [], {
        subscriptionData: { status: 'past_due' },
      }, shop.owner), 'plan'), 'plan en marcha'],
  ])('%s is refused', async (_, attempt, reason) => {
    const at = await scene('product', 'visitor')
    await expect(attempt(at)).rejects.toMatchObject(refused(reason))
    expect(await at.outcome()).toEqual(neither)
    expect(await at.account()).toBeUndefined()
  })
})
