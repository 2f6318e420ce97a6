import { describe, expect, it } from 'vitest'
import { inEuros } from '@/both/numbers'
import { monthsAfter } from '@/both/payments/paidTime'
import { proofOf } from '@/server/account/shared/confirmation'
import { dayInWords } from '@/server/agenda/shared/zones'
import { seconds } from '@/server/demo/payments/standIn/books'
import { addCard, addCoupon } from '@/server/demo/payments/standIn/catalogue'
import { cancel, endPeriod } from '@/server/demo/payments/standIn/subscriptions'
import { followSubscription } from '@/server/payments/clientPlans'
import { followUntold, putOffCharges } from '@/server/payments/nightly'
import { sellerOf } from '@/server/payments/sellers'
import type { Mail } from '@/server/platform/mail/mail'
import { longWork } from '@/server/platform/outbox'
import { memberPassword, unique } from '../support'
import { longAgo, type Member, refused } from '../team'
import { hideErrors, payingTeam, someNights } from './shop'
import { testCards, testStripe } from './stripe'

const stripe = await testStripe()
const {
  server, db, newShop, newClient, deliverEvents, planOf, route, givePhone, pushed, settled,
} = await payingTeam(stripe)
const mails: Mail[] = []
server.services.mail.send = async (mail) => void mails.push(mail)

const day = 86_400

/** Creates a client who has just paid 49.90 for a month, or with a coupon half of it. */
async function subscribed(coupon?: 'once' | 'forever') {
  const shop = await newShop()
  const client = await newClient('Marta', [], {}, shop.owner)
  if (coupon) addCoupon(shop.desk(), { id: 'MITAD', percent_off: 50, duration: coupon })
  await shop.buy(client, 'plan', { coupon: coupon && 'MITAD' })
  const subscription = shop.desk().all('subscription').at(-1)!
  const [item] = subscription.items.data
  return {
    ...shop, client, subscription,
    ids: [client.id, subscription.id] as const,
    dearer: await shop.owner.call('addSubscriptionPlan', {
      name: 'Plus', description: 'Más', price: 100, frecuency: '1',
    }),
    setCard: (card: string) =>
      (subscription.default_payment_method = addCard(shop.desk(), card, subscription.customer).id),
    /** Makes `days` of the period's thirty days pass. */
    elapse(days: number) {
      item.current_period_start = shop.desk().now - days * day
      item.current_period_end = item.current_period_start + 30 * day
      if (subscription.trial_start) subscription.trial_start = item.current_period_start
    },
    /** Dates the purchase `days` ago. */
    backdate(days: number) {
      subscription.start_date = item.current_period_start = shop.desk().now - days * day
      subscription.billing_cycle_anchor = subscription.start_date
      const bought = new Date(subscription.start_date * 1000).toISOString()
      item.current_period_end = seconds(monthsAfter(bought, item.price.recurring.interval_count))
    },
    async endPeriod() {
      endPeriod(shop.desk(), subscription)
      await deliverEvents()
    },
  }
}

/** Creates a subscription with an invoice that was not paid, and the link with which its client can pay it. */
async function unpaidAt(reason: 'renewal' | 'change') {
  const plan = await subscribed()
  const { owner, ids, dearer, setCard, endPeriod, desk } = plan
  setCard(testCards.asksTheBank)
  await (reason === 'renewal' ? endPeriod() : owner.call('stripeChangeToOtherSub', ...ids, dearer.id))
  const path = desk().get('invoice', plan.subscription.latest_invoice).hosted_invoice_url!.replace('?', '/paid?')
  return { ...plan, link: new URL(path, stripe.platform.address) }
}

describe('A subscription', () => {
  it('updates the client\'s record when it is renewed, fails or ends', async () => {
    const { client, ids, setCard, endPeriod, charges, owner, dearer } = await subscribed('once')
    const first = await planOf(client)
    await endPeriod()
    expect(await planOf(client))
      .toMatchObject({ status: 'active', current_period_end: monthsAfter(first.current_period_end!, 1) })
    expect(await planOf(client)).not.toHaveProperty('coupon')

    setCard(testCards.refusedAtCharge)
    await endPeriod()
    expect(await planOf(client)).toMatchObject({ status: 'past_due' })
    await expect(owner.call('stripeInitiateService', client.id)).rejects.toMatchObject(refused('pago pendiente'))
    await expect(owner.call('stripeChangeToOtherSub', ...ids, dearer.id))
      .rejects.toMatchObject(refused('pago pendiente'))

    await client.call('stripeCancelSubscription', ...ids)
    await endPeriod()
    expect(await planOf(client)).toMatchObject({ status: 'canceled', canceledBy: 'Cliente' })
    await expect(client.call('stripeReactivateSubscription', ...ids)).rejects.toMatchObject(refused('ya ha terminado'))
    expect(charges()).toEqual([2495, 4990])
  })

  it('whose renewal has failed can be paid with a link, about which client and trainer get one mail', async () => {
    const { client, owner, link, charges } = await unpaidAt('renewal')
    await settled()
    const { status, confirmPlanAt } = await planOf(client)
    expect(status).toBe('past_due')
    const told = mails.filter(({ to }) => to === client.email || to === owner.email)
    expect(told).toMatchObject([
      { to: client.email, text: expect.stringContaining(confirmPlanAt!) as string },
      { to: owner.email, text: expect.stringContaining('La tarjeta de Marta') as string },
    ])
    expect(told[1]!.text).not.toContain('escribe en el chat')
    await fetch(link)
    await deliverEvents()
    expect([(await planOf(client)).status, charges().length]).toEqual(['active', 2])
  })

  it('that was paid late, or has ended, is updated within a day, even if no event came', async () => {
    const { client, link, subscription, desk } = await unpaidAt('renewal')
    await fetch(link)
    await someNights(server, followUntold)
    expect(await planOf(client)).toMatchObject({ status: 'active' })
    cancel(desk(), subscription)
    await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.current_period_end = longAgo))
    await someNights(server, followUntold)
    expect(await planOf(client)).toMatchObject({ status: 'canceled' })

    // The trainer has given the credit back at the payment service itself.
    await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.credit = 2990))
    await someNights(server, followUntold)
    expect(await planOf(client)).not.toHaveProperty('credit')
  })

  it('that is overdue can be bought again with another card, once the client was made a guest', async () => {
    const { client, owner, ids, plan, setCard, endPeriod, buy, charges } = await subscribed()
    setCard(testCards.refusedAtCharge)
    await endPeriod()
    await owner.call('stripeChangeToGuest', ...ids)
    await owner.call('sendPlanToActiveGuest', client.id, plan.id)
    expect([await buy(client, 'plan'), charges()]).toEqual(['active', [4990, 4990]])
  })

  type Plan = Awaited<ReturnType<typeof unpaidAt>>
  type Ending = (owner: Member, ids: Plan['ids'], plan: Plan) => Promise<unknown>
  it.each<[string, Parameters<typeof unpaidAt>[0], Ending]>([
    ['an overdue one, by way of being a guest', 'renewal', (owner, ids) => owner.call('stripeChangeToGuest', ...ids)],
    ['an overdue one, by archiving him', 'renewal', async (owner, ids) => {
      await owner.call('stripeCancelSubscription', ...ids)
      await owner.call('archiveClient', ids[0])
    }],
    ['an overdue one, by the service itself', 'renewal', async (owner, [, id], { desk, subscription }) => {
      hideErrors()
      desk().get('invoice', subscription.latest_invoice).status = 'uncollectible'
      cancel(desk(), subscription)
      const seller = await sellerOf(server.services, owner.id)
      // The events about one cancellation arrive at the same moment.
      await Promise.all([1, 2, 3].map(() =>
        stripe.retry(() => followSubscription(server.services, seller, id))))
    }],
    ['one whose change waits for his bank', 'change', (owner, ids) => owner.call('stripeChangeToGuest', ...ids)],
  ])('that was ended can no longer be paid, even with a link that its client has: %s', async (_, reason, end) => {
    const plan = await unpaidAt(reason)
    const { owner, ids, link, charges, subscription } = plan
    await end(owner, ids, plan)
    expect(subscription.status).toBe('canceled')
    expect((await fetch(link)).ok).toBe(false)
    expect(charges()).toHaveLength(1)
  })

  it('passes on its client\'s new address to the payment service, once confirmed, even after a failure', async () => {
    const { client, desk, subscription } = await subscribed()
    const email = `${unique('nueva')}@example.com`
    const known = () => desk().get('customer', subscription.customer).email
    await client.call('addEmailClient', email, memberPassword)
    expect(known()).toBe(client.email)
    hideErrors()
    stripe.setFaults(({ name }) => (/POST .*customers/.test(name) ? { when: 'before', how: 'fails' } : undefined))
    await client.call('confirmEmail', email, proofOf(server.services, email))
    await settled()
    expect(known()).toBe(client.email)
    stripe.setFaults()
    await longWork.jobs.finishDeliveries.run(server.services, new Date())
    expect(known()).toBe(email)
  })

  it('records who has switched its renewal off, until it is switched on again', async () => {
    const { client, owner, ids } = await subscribed()
    await owner.call('stripeCancelSubscription', ...ids)
    expect(await planOf(client)).toMatchObject({ cancel_at_period_end: true, canceledBy: 'Entrenador' })
    await client.call('stripeReactivateSubscription', ...ids)
    expect(await planOf(client)).toMatchObject({ cancel_at_period_end: false })
    expect(await planOf(client)).not.toHaveProperty('canceledBy')
  })

  it('shows an end date or a pause that its trainer has set at the payment service', async () => {
    const { client, ids, subscription, desk } = await subscribed()
    const end = subscription.items.data[0].current_period_end
    const instant = (time: number) => new Date(time * 1000).toISOString()
    async function after(change: Partial<typeof subscription>) {
      desk().tell('customer.subscription.updated', Object.assign(subscription, change))
      await deliverEvents()
      return planOf(client)
    }
    const renewed = { cancel_at_period_end: false, current_period_end: instant(end) }
    const later = await after({ cancel_at: end + 40 * day, canceled_at: desk().now })
    expect(later).toMatchObject({ ...renewed, cancel_at: instant(end + 40 * day) })
    expect(later, 'it is not about to end').not.toHaveProperty('canceled_at')

    const soon = await after({ cancel_at: end - 5 * day })
    expect(soon).toMatchObject({ cancel_at_period_end: true, current_period_end: instant(end - 5 * day) })
    expect(soon).not.toHaveProperty('cancel_at')
    await client.call('stripeReactivateSubscription', ...ids)
    expect([await planOf(client), subscription]).toMatchObject([renewed, { cancel_at: null }])

    expect(await after({ pause_collection: { behavior: 'void', resumes_at: null } })).toMatchObject({ isPaused: true })
    expect(await after({ pause_collection: null })).not.toHaveProperty('isPaused')
  })

  it('mails its client when somebody else switches its renewal on again, or changes the plan', async () => {
    const { client, owner, ids, dearer } = await subscribed()
    // As if it was bought before records contained the price id of the payment service.
    await db.clients.update(client.id, ({ subscriptionData }) => delete subscriptionData.stripePlan)
    for (const caller of [client, owner]) {
      await client.call('stripeCancelSubscription', ...ids)
      await caller.call('stripeReactivateSubscription', ...ids)
    }
    await owner.call('stripeReactivateSubscription', ...ids)
    await owner.call('stripeChangeToOtherSub', ...ids, dearer.id)
    await settled()
    expect(mails.filter(({ to }) => to === client.email)).toMatchObject([
      { subject: 'Tu plan vuelve a renovarse' },
      { subject: 'Tu plan ha cambiado', text: expect.stringContaining(`«Plus», por ${inEuros(100)} al mes`) as string },
    ])
  })

  it('can be started only once, begins its period today, and is not charged for that', async () => {
    const { client, owner, backdate, charges } = await subscribed()
    backdate(4)
    // A time zone in which it is now another day than in Madrid.
    const hour = new Date().getUTCHours()
    const zone = hour >= 11 && hour < 22 ? 'Pacific/Kiritimati' : 'Pacific/Pago_Pago'
    await client.call('registerActivityInApp', client.accountId, 'phone', '1_7', zone)
    await Promise.all([1, 2].map(() => owner.call('stripeInitiateService', client.id)))
    const { status, planActive, planActiveDate, current_period_end } = await planOf(client)
    expect([status, planActive, current_period_end?.slice(0, 10)])
      .toEqual(['trialing', true, monthsAfter(planActiveDate!, 1).slice(0, 10)])
    expect(charges()).toEqual([4990])
    await expect.poll(() => mails.filter(({ to }) => to === client.email))
      .toMatchObject([{
        subject: 'Tu plan ha comenzado',
        text: expect.stringContaining(dayInWords(zone, current_period_end!)) as string,
      }])
  })

  it('that is marked as started long ago keeps the dates of its charges', async () => {
    const { client, owner, subscription } = await subscribed()
    await owner.call('stripeServiceHadBegun', client.id)
    expect([await planOf(client), subscription]).toMatchObject([{ planActive: true }, { trial_start: null }])
  })

  it.each([false, true])('gives all time that was paid, however late it is started (ended: %s)', async (hasEnded) => {
    const { client, owner, ids, backdate, endPeriod, charges, dearer, desk } = await subscribed()
    backdate(80)
    for (const _ of [2, 3]) await endPeriod()
    if (hasEnded) {
      await client.call('stripeCancelSubscription', ...ids)
      await endPeriod()
      expect(await planOf(client)).toMatchObject({ status: 'canceled' })
    }
    for (const _ of ['first', 'again']) await owner.call('stripeInitiateService', client.id)
    const started = await planOf(client)
    expect(started).toMatchObject({ status: 'trialing', planActive: true, cancel_at_period_end: hasEnded })
    expect(started.current_period_end?.slice(0, 10)).toBe(monthsAfter(started.planActiveDate!, 3).slice(0, 10))
    const taken = desk().all('subscription').filter(({ status }) => status !== 'incomplete_expired')
    expect([charges(), taken.length]).toEqual([[4990, 4990, 4990], hasEnded ? 2 : 1])

    const running = [client.id, started.stripeSubscription!] as const
    if (hasEnded) await client.call('stripeReactivateSubscription', ...running)
    await owner.call('stripeChangeToOtherSub', ...running, dearer.id)
    expect(desk().all('invoice').at(-1)!.total, 'all of it is still unused').toBe(10_000 - 3 * 4990)
  })

  it('that is changed to a cheaper plan leaves a credit for other payments, even if its renewal is off', async () => {
    const { client, owner, ids, buy, charges } = await subscribed()
    const cheaper = await owner.call('addSubscriptionPlan', {
      name: 'Mini', description: 'Menos', price: 20, frecuency: '1',
    })
    await client.call('stripeCancelSubscription', ...ids)
    await owner.call('stripeChangeToOtherSub', ...ids, cheaper.id)
    expect(await planOf(client)).toMatchObject({ plan_name: 'Mini', cancel_at_period_end: true, credit: 2990 })
    await expect.poll(() => mails.filter(({ to }) => to === client.email))
      .toMatchObject([{ text: expect.stringContaining(`Tienes ${inEuros(29.9)} a tu favor`) as string }])

    await expect(buy(client, 'product', { card: testCards.refusedAtCharge }))
      .rejects.toMatchObject(refused('rechazada'))
    await buy(client, 'product')
    expect([charges(), (await planOf(client)).credit]).toEqual([[4990, 4990 - 2990], undefined])
    await client.call('stripeReactivateSubscription', ...ids)
    expect(await planOf(client)).not.toHaveProperty('credit')
  })

  it('leaves a credit also if it ends unpaid, until the trainer has given that back', async () => {
    const { client, owner, account, ids, setCard, endPeriod, buy, fillIn, charges } = await subscribed()
    const cheaper = await owner.call('addSubscriptionPlan', {
      name: 'Mini', description: 'Menos', price: 20, frecuency: '1',
    })
    await owner.call('stripeChangeToOtherSub', ...ids, cheaper.id)
    await endPeriod()
    setCard(testCards.refusedAtCharge)
    await endPeriod()
    await owner.call('stripeChangeToGuest', ...ids)
    expect(await planOf(client)).toMatchObject({ status: 'activeGuest', credit: 990 })
    await expect(owner.call('stripeCreditReturned', client.id, 2990)).rejects.toMatchObject(refused('ha cambiado'))

    // A payment that waits for the bank has used the credit. When it is rejected, the credit comes back.
    const pay = await fillIn(client, 'product', { card: testCards.asksTheBank })
    const { confirm } = (await pay()) as { confirm: string }
    await expect(owner.call('stripeCreditReturned', client.id, 990)).rejects.toMatchObject(refused('pago en curso'))
    await stripe.answerBank(account, confirm, 'denied')
    await expect(pay()).rejects.toMatchObject(refused('no ha confirmado'))

    await owner.call('stripeCreditReturned', client.id, 990)
    await buy(client, 'product')
    expect([charges(), (await planOf(client)).credit]).toEqual([[4990, 4990], undefined])
  })

  it('leaves its credit even if the customer is deleted at the service', async () => {
    const { client, subscription, desk, buy, charges } = await subscribed()
    desk().get('customer', subscription.customer).balance = -990
    cancel(desk(), subscription)
    await deliverEvents()
    const { books } = desk()
    books.records = books.records.filter(({ object }) => object !== 'customer')
    await someNights(server, followUntold)
    await buy(client, 'product')
    expect(charges()).toEqual([4990, 4990 - 990])
  })

  it('can neither be started nor changed between its renewal and the charge for that', async () => {
    const { client, owner, ids, backdate, endPeriod, dearer, desk, subscription } = await subscribed()
    backdate(31)
    await endPeriod()
    const renewal = desk().get('invoice', subscription.latest_invoice)
    renewal.status = 'draft'
    await expect(owner.call('stripeInitiateService', client.id)).rejects.toMatchObject(refused('se está renovando'))
    await expect(owner.call('stripeChangeToOtherSub', ...ids, dearer.id))
      .rejects.toMatchObject(refused('se está renovando'))
    subscription.pause_collection = { behavior: 'keep_as_draft', resumes_at: null }
    await expect(owner.call('stripeInitiateService', client.id)).rejects.toMatchObject(refused('en pausa'))
    // A cancelled invoice is neither a charge to come nor time that was paid.
    renewal.status = 'void'
    await expect(owner.call('stripeChangeToOtherSub', ...ids, dearer.id)).rejects.toMatchObject(refused('en pausa'))
    subscription.pause_collection = null

    renewal.status = 'paid'
    await owner.call('stripeInitiateService', client.id)
    const { planActiveDate, current_period_end } = await planOf(client)
    expect(current_period_end! > monthsAfter(planActiveDate!, 1), 'both months are given').toBe(true)
  })

  it('for two years can be started, too, and is not charged before they are over', async () => {
    const { client, owner, ids, subscription } = await subscribed()
    const plan = await owner.call('addSubscriptionPlan', {
      name: 'Dos años', description: 'Todo', price: 900, frecuency: '24',
    })
    await owner.call('stripeChangeToOtherSub', ...ids, plan.id)
    await owner.call('stripeInitiateService', client.id)
    const { planActiveDate, current_period_end } = await planOf(client)
    expect(current_period_end?.slice(0, 10)).toBe(monthsAfter(planActiveDate!, 24).slice(0, 10))

    const [item] = subscription.items.data
    await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.planActiveDate = longAgo))
    // Otherwise a late request may create its invoice of 0 € in a later night.
    stripe.setFaults()
    const nearly = (item.current_period_end = seconds() + 30 * day)
    await someNights(server, putOffCharges)
    expect(item.current_period_end).toBeGreaterThan(nearly + 300 * day)
    const invoice = subscription.latest_invoice
    await someNights(server, putOffCharges)
    expect(subscription.latest_invoice, 'not every night').toBe(invoice)
  })

  it.each([
    ['not started: the difference for the rest of the period', false, undefined, (10_000 - 4990) / 2],
    ['not started, with a coupon: less what was paid for that time', false, 'once', (10_000 - 2495) / 2],
    ['started: a new period less the unused time', true, undefined, 10_000 - 4990 / 2],
    ['started with a coupon: less what was paid for that time', true, 'once', 10_000 - 2495 / 2],
    ['started with a coupon for ever, which does not cut that credit too', true, 'forever', (10_000 - 2495) / 2],
  ] as const)('changes its plan half-way and is charged once, %s', async (_, isStarted, coupon, cents) => {
    const { client, owner, ids, dearer, elapse, charges } = await subscribed(coupon)
    if (isStarted) await owner.call('stripeInitiateService', client.id)
    elapse(15)
    await Promise.all([1, 2].map(() => owner.call('stripeChangeToOtherSub', ...ids, dearer.id)))
    expect(charges().slice(1)).toEqual([expect.closeTo(cents, -0.5)])
    expect(await planOf(client))
      .toMatchObject({ status: 'active', plan_name: 'Plus', plan_price: 100, planActive: isStarted })
  })

  it('is started with the period of its current plan, even if the news of a change was lost', async () => {
    const { client, owner, ids } = await subscribed()
    const yearly = await owner.call('addSubscriptionPlan', {
      name: 'Año', description: 'Más', price: 500, frecuency: '12',
    })
    const { plan_frecuency, stripePlan } = await planOf(client)
    await owner.call('stripeChangeToOtherSub', ...ids, yearly.id)
    // As if the answer and the event about the change had both been lost.
    await db.clients.update(client.id, ({ subscriptionData }) =>
      void Object.assign(subscriptionData, { plan_frecuency, stripePlan }))
    await owner.call('stripeInitiateService', client.id)
    const { planActiveDate, current_period_end } = await planOf(client)
    expect(current_period_end?.slice(0, 10)).toBe(monthsAfter(planActiveDate!, 12).slice(0, 10))
  })

  it('changes its plan without its client if the bank asks only those who are present', async () => {
    const { client, owner, ids, dearer, setCard } = await subscribed()
    setCard(testCards.asksOnce)
    expect(await owner.call('stripeChangeToOtherSub', ...ids, dearer.id)).toEqual({ isUnconfirmed: false })
    expect(await planOf(client)).toMatchObject({ plan_name: 'Plus' })
  })

  it.each([false, true])('changes its plan once its client has confirmed that to his bank', async (isStarted) => {
    const { client, owner, ids, dearer, setCard, charges, desk } = await subscribed()
    if (isStarted) await owner.call('stripeInitiateService', client.id)
    setCard(testCards.asksTheBank)
    await givePhone(client, client.id)
    for (const _ of ['first', 'again']) {
      expect(await owner.call('stripeChangeToOtherSub', ...ids, dearer.id)).toEqual({ isUnconfirmed: true })
    }
    if (!isStarted) {
      await expect(owner.call('stripeInitiateService', client.id)).rejects.toMatchObject(refused('no ha confirmado'))
    }
    const { plan_name, confirmPlanAt, confirmPlan } = await planOf(client)
    expect([plan_name, confirmPlan, charges().length]).toEqual(['Online', dearer.id, 1])
    await expect.poll(() => mails.filter(({ to }) => to === client.email).at(-1)?.text).toContain(confirmPlanAt)
    expect(pushed.at(-1)).toMatchObject([[client.id], { text: 'Plus', hours: 23 }])

    await fetch(confirmPlanAt!.replace('?', '/paid?'))
    await deliverEvents()
    expect(await planOf(client)).toMatchObject({ status: 'active', plan_name: 'Plus' })
    expect(await planOf(client)).not.toHaveProperty('confirmPlanAt')
    expect(charges()).toHaveLength(2)
    expect(desk().all('invoice').filter(({ status }) => status === 'open'), 'nothing else asks for money').toEqual([])
  })

  it('keeps its plan if the card is refused', async () => {
    const { client, owner, ids, dearer, setCard } = await subscribed()
    setCard(testCards.refusedAtCharge)
    await expect(owner.call('stripeChangeToOtherSub', ...ids, dearer.id)).rejects.toMatchObject(refused('rechazada'))
    expect(await planOf(client)).toMatchObject({ status: 'active', plan_name: 'Online' })
  })

  it('shows a change of plan even if the answer of the payment service was lost', async () => {
    hideErrors()
    const { client, owner, ids, dearer, charges } = await subscribed()
    stripe.setFaults(({ name }) => (name.startsWith('POST') ? { when: 'after', how: 'cuts' } : undefined))
    await expect(owner.call('stripeChangeToOtherSub', ...ids, dearer.id)).rejects.toMatchObject(refused('no responde'))
    await deliverEvents()
    expect([(await planOf(client)).plan_name, charges().length]).toEqual(['Plus', 2])
    await expect.poll(() => mails.filter(({ to }) => to === client.email))
      .toMatchObject([{ subject: 'Tu plan ha cambiado' }])
  })

  it('ends when its client is made a guest, and he remains one', async () => {
    hideErrors()
    const { client, owner, ids, subscription } = await subscribed()
    stripe.setFaults(({ name }) => (name.startsWith('DELETE') ? { when: 'after', how: 'cuts' } : undefined))
    await owner.call('stripeChangeToGuest', ...ids)
    // Repeated from another device, on which the question was still open.
    await owner.call('stripeChangeToGuest', ...ids)
    await expect(client.call('stripeCancelSubscription', ...ids)).rejects.toMatchObject(refused('ya ha terminado'))
    await deliverEvents()
    expect(subscription.status).toBe('canceled')
    expect(await planOf(client))
      .toMatchObject({ status: 'activeGuest', plan_name: 'Invitado', stripeCustomer: subscription.customer })
    expect(await planOf(client)).not.toHaveProperty('plan_price')
  })

  it('has to be cancelled before its client is archived, and ends before he is deleted', async () => {
    const { client, owner, subscription, ids, desk } = await subscribed()
    await expect(owner.call('deleteClient', client.id)).rejects.toMatchObject(refused('Archiva primero'))
    await expect(owner.call('archiveClient', client.id)).rejects.toMatchObject(refused('se renueva por sí solo'))
    await owner.call('stripeCancelSubscription', ...ids)
    await owner.call('archiveClient', client.id)
    await expect(client.call('stripeReactivateSubscription', ...ids)).rejects.toMatchObject(refused('Escríbele'))
    expect(subscription.cancel_at_period_end).toBe(true)
    stripe.setFaults(() => ({ when: 'before', how: { status: 502, body: '{}' } }))
    await expect(owner.call('deleteClient', client.id)).rejects.toMatchObject(refused('no responde'))
    expect([subscription.status, await db.clients.count({ _id: client.id })]).toEqual(['active', 1])
    // His card is deleted with him, or later if the service fails.
    const card = desk().get('payment_method', subscription.default_payment_method)
    hideErrors()
    stripe.setFaults(({ name }) => (name.endsWith('/payment_methods') ? { when: 'before', how: 'fails' } : undefined))
    await owner.call('deleteClient', client.id)
    await settled()
    expect([subscription.status, await db.clients.count({ _id: client.id })]).toEqual(['canceled', 0])
    for (const customer of [subscription.customer, null]) {
      await longWork.jobs.finishDeliveries.run(server.services, new Date())
      expect(card.customer).toBe(customer)
      stripe.setFaults()
    }
  })
})

it('An event needs a valid signature, a recent date and our account, and its content is never trusted', async () => {
  const { client, subscription, account } = await subscribed()
  await deliverEvents()
  const old = stripe.events.all.findLast((event) => event.account === account && event.type.includes('subscription'))!
  subscription.status = 'past_due'
  const post = stripe.events.post.bind(stripe.events)
  const statuses = [
    await post(route, old, 'whsec_other'),
    await post(route, old, undefined, 1_000_000),
    await post(route, { ...old, livemode: true }),
    await post(route, { ...old, account: (await newShop()).account }),
  ]
  expect([statuses, (await planOf(client)).status]).toEqual([[400, 400, 200, 200], 'active'])

  stripe.setFaults(() => ({ when: 'before', how: { status: 502, body: '{}' } }))
  expect(await post(route, old)).toBe(503)
  stripe.setFaults()
  expect(old.data.object).toMatchObject({ status: 'active' })
  expect([await post(route, old), (await planOf(client)).status]).toEqual([200, 'past_due'])
})

it('A guest is told about an offered plan, and offers are removed one at a time', async () => {
  const { owner, plan, dearer, client: paying } = await subscribed()
  const guest = await newClient('Eva', [], {}, owner)
  await givePhone(guest, 'eva')
  await expect(owner.call('sendPlanToActiveGuest', paying.id, plan.id))
    .rejects.toMatchObject(refused('ya tiene un plan'))
  for (const { id } of [plan, dearer, plan]) await owner.call('sendPlanToActiveGuest', guest.id, id)
  await expect.poll(() => mails.find(({ to }) => to === guest.email)?.text)
    .toContain(`${server.address}/planes-cliente`)
  expect(pushed.at(-1)).toMatchObject([['eva'], { route: 'viewPlans' }])

  const left = async () => (await planOf(guest)).offeredPlans?.map((offer) => offer.plan)
  await guest.call('updateOfferedPlans', plan.id, guest.id)
  expect(await left()).toEqual([plan.id, dearer.id])
  await Promise.all([plan, dearer].map(({ id }) => owner.call('updateOfferedPlans', id, guest.id)))
  expect(await planOf(guest)).toMatchObject({ offeredPlans: [], waitingForOfferedPlan: false })
})
