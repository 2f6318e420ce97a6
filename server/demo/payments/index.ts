import { centsOf } from '@/both/payments/prices'
import { storedName } from '@/both/people'
import type { Client, ClientSubscription } from '@/collections/clients'
import type { SubscriptionPlan } from '@/collections/payments'
import { followUntold } from '@/server/payments/nightly'
import { daysFromNow, studioStart } from '../days'
import { records } from '../records'
import { plans } from './sales'
import { type Books, Desk, seconds } from './standIn/books'
import { testCards } from './standIn/cards'
import { addCard, addCoupon, addCustomer, addPrice, addProduct, redeem } from './standIn/catalogue'
import { addInvoice, addLine, finalise, pay, payOut } from './standIn/invoices'
import { cancel, endPeriod, periodFrom, setRenewal, subscribe } from './standIn/subscriptions'

/** Laura's account at the payment service's stand-in, with all that her clients have paid since she opened. */

const day = 86_400

/** An event on the account, and its time. All events are played in the order of their times. */
type Deed = [time: number, happen: (desk: Desk) => unknown]

function catalogue(desk: Desk): SubscriptionPlan[] {
  addCoupon(desk, { id: 'VERANO', percent_off: 25, duration: 'once', redeem_by: seconds(daysFromNow(-100)) })
  addCoupon(desk, { id: 'BIENVENIDA', percent_off: 20, duration: 'once' })
  addCoupon(desk, { id: 'AMIGOS', amount_off: 1000, currency: 'eur', duration: 'forever', max_redemptions: 20 })
  addCoupon(desk, {
    id: 'PROPOSITO', percent_off: 15, duration: 'repeating', duration_in_months: 3, redeem_by: seconds(daysFromNow(45)),
  })
  return plans.map((plan) => {
    const product = addProduct(desk, plan.name, plan.description)
    const price = addPrice(desk, product.id, centsOf(plan.price), Number(plan.frecuency))
    return { ...plan, stripeProduct: product.id, stripePlan: price.id }
  })
}

/** Plans the events that have led to a client's record. Returns the fields that they add to the record. */
function history(books: Books, client: Client, onSale: SubscriptionPlan[], later: (...deed: Deed) => void) {
  const kept = client.subscriptionData
  const plan = onSale.find(({ name }) => name === kept.plan_name)
  const added: Partial<ClientSubscription> = {}
  if (!plan && !kept.purchasedAddons) return added

  const first = new Desk(books, seconds(client.createdAt))
  const { id: customer } = addCustomer(first, { name: storedName(client), email: client.personalData.email })
  const card = addCard(first, testCards.pays, customer).id
  added.stripeCustomer = customer

  for (const { name, price, coupon, date } of kept.purchasedAddons ?? []) {
    later(seconds(date), (desk) => {
      const invoice = addInvoice(desk, customer, { discounts: redeem(desk, coupon?.id) })
      addLine(desk, invoice, name, centsOf(price))
      pay(desk, finalise(desk, invoice), card)
    })
  }
  if (!plan) return added

  later(seconds(kept.start_date), (start) => {
    const subscription = subscribe(start, { customer, card, price: plan.stripePlan })
    const [item] = subscription.items.data
    const { canceled_at, canceledBy, status } = kept
    pay(start, start.get('invoice', subscription.latest_invoice), card)
    Object.assign(added, { stripeSubscription: subscription.id, stripePlan: plan.stripePlan })

    const awaitEnd = () => {
      added.current_period_end = new Date(item.current_period_end * 1000).toISOString()
      later(item.current_period_end, (desk) => {
        if (subscription.cancel_at_period_end) return cancel(desk, subscription)
        const next = periodFrom(desk.now, item.price, subscription.billing_cycle_anchor)
        const isLatest = next.current_period_end > seconds()
        const isRefused = status === 'past_due' && isLatest
        if (isRefused) subscription.default_payment_method = addCard(desk, testCards.refusedAtCharge, customer).id
        endPeriod(desk, subscription)
        return awaitEnd()
      })
    }
    awaitEnd()
    if (!canceled_at || !canceledBy) return
    later(seconds(canceled_at), (desk) => {
      setRenewal(desk, subscription, true)
      subscription.metadata = { canceledBy }
    })
  })
  return added
}

export default records(async (studio) => {
  const { db, laura, clients, paymentService } = studio
  const books = paymentService.platform.open()
  const products = catalogue(new Desk(books, seconds(studioStart)))

  const deeds: Deed[] = []
  const later = (...deed: Deed) => void (deed[0] <= seconds() && deeds.push(deed))
  const added = clients.map((client) => [client._id, history(books, client, products, later)] as const)
  for (let daysAgo = 302; daysAgo > 0; daysAgo -= 7) later(seconds() - daysAgo * day, payOut)
  for (let next; (next = deeds.sort(([one], [other]) => one - other).shift());) next[1](new Desk(books, next[0]))

  await db.professionals.update(laura._id, (owner) => {
    owner.paymentsData = { ...owner.paymentsData, products, stripe_user_id: books.account, knownAccount: books.account }
  })
  for (const [clientId, fields] of added) {
    await db.clients.update(clientId, ({ subscriptionData }) => void Object.assign(subscriptionData, fields))
  }
  // Clients whose card was refused get the link by which they can pay.
  await followUntold.run(studio, new Date())
})
