import type { Addon } from '@/collections/payments'
import { addPrice, addProduct } from '@/server/demo/payments/standIn/catalogue'
import { sweep } from '../../payments/shop'
import { testStripe } from '../../payments/stripe'
import { longAgo } from '../../team'
import { clientsOf, deed, type Doer, type StormArea } from '../act'
import { describeEntry } from '../diary'

/** Clients buy on two devices at once, and the payment service sends its events through the connection of one. */

const stripe = await testStripe()
const { account } = stripe.platform.open()
const price = '49.90'
const plan = { id: 'monthly', name: 'Mensual', description: '', price: 30, frecuency: '1', removed: false } as const

async function fillIn({ device, ask }: Doer) {
  void stripe.events.sendTo(`http://127.0.0.1:${device.line.port}/api/stripe`)
  const opened = await ask('card', deed('createPaymentIntent', [account])) as { client_secret: string } | undefined
  return opened && { setupIntent: await stripe.confirmCard(account, opened.client_secret) }
}

const trouble = 'no responde|ha tenido un problema'
const refused = new RegExp(`misma compra|empezado otro pago|pago tuyo en curso|Ya tienes un plan en marcha|${trouble}`)

export const area: StormArea = {
  acts: {
    'buys a product': {
      by: ['client'],
      async does(doer) {
        const product = doer.oneOf(doer.read('addons'))
        const owner = doer.people.find(({ part }) => part === 'owner')!
        const card = product && await fillIn(doer)
        return card && deed('createInvoiceAddonIntent', [
          { _id: product._id, price }, owner.id, card, undefined, undefined, undefined,
        ])
      },
      refusals: refused,
    },
    'buys a plan': {
      by: ['client'],
      async does(doer) {
        const owner = doer.people.find(({ part }) => part === 'owner')!
        const card = await fillIn(doer)
        return card && deed('createSubscriptionIntent', [plan, owner.id, undefined, card, undefined, undefined])
      },
      refusals: refused,
    },
    'ends a plan': {
      by: ['owner', 'collaborator'],
      does({ me, people, read, oneOf }) {
        const ids = clientsOf(me, people).map(({ id }) => id)
        const client = oneOf(read('clients').filter(({ _id, subscriptionData }) =>
          ids.includes(_id) && subscriptionData.stripeSubscription))
        return client && deed('stripeChangeToGuest', [client._id, client.subscriptionData.stripeSubscription])
      },
      refusals: new RegExp(`ha cambiado mientras tanto|${trouble}`),
    },
  },
  environment: { ...stripe.environment, STRIPE_TIMEOUT: '2' },

  screens: ({ part }) => (part === 'client' ? [['allActiveAddonsForClient', []]] : []),

  async begin(db, people) {
    const { id } = people.find(({ part }) => part === 'owner')!
    const desk = stripe.platform.desk(account)
    const { id: stripeProduct } = addProduct(desk, plan.name)
    const { id: stripePlan } = addPrice(desk, stripeProduct, 100 * plan.price, 1)
    await db.professionals.update(id, (owner) => {
      const products = [{ ...plan, stripeProduct, stripePlan }]
      owner.paymentsData = { stripe_user_id: account, knownAccount: account, products }
    })
    for (const name of ['Consulta', 'Masaje', 'Camiseta']) {
      await db.addons.insert({
        name, description: '', price, visibleAllClients: true, professionalId: id, removed: false, createdAt: longAgo,
      } as Addon)
    }
  },

  async end(_, __, server, entries) {
    stripe.setFaults()
    // The service repeats an event for days if nobody answers it.
    for (const event of stripe.events.all) await stripe.events.post(`${server.address}/api/stripe`, event)
    // Settles orders whose answer was lost.
    await sweep(server)
    const { db } = server.services
    const [clients, orders] = await Promise.all([db.clients.find({}), db.orders.find({})])
    const desk = stripe.platform.desk(account)
    const faults: string[] = []
    const refusals = entries.flatMap((entry) =>
      (/^create(Invoice|Subscription)/.test(entry.deed.name) && typeof entry.outcome === 'object' ? describeEntry(entry) : []))
    for (const { _id, state, invoice } of orders) {
      const charges = desk.books.ledger.filter((charge) => charge.invoice === invoice).length
      if (state === 'open') faults.push(`The order ${_id} waits`)
      if (charges !== Number(state === 'paid')) faults.push(`The order ${_id} is ${state}, with ${charges} charges`)
      const refusal = refusals.find((each) => each.includes(_id))
      if (charges && refusal) faults.push(`The order ${_id} was charged: ${refusal}`)
    }
    const invoices = new Set(orders.map(({ invoice }) => invoice))
    faults.push(...desk.books.ledger.filter(({ invoice }) => !invoices.has(invoice)).map((charge) =>
      `Nobody has ordered ${JSON.stringify(charge)}`))
    faults.push(...desk.all('invoice').filter(({ status }) => status === 'open').map(({ id }) =>
      `The invoice ${id} can still be paid`))

    const running = desk.all('subscription').filter(({ status }) => !/^(canceled|incomplete_expired)$/.test(status))
    const held = clients.flatMap(({ subscriptionData: { stripeSubscription } }) => stripeSubscription ?? [])
    const ids = running.map(({ id }) => id)
    if (ids.toSorted().join() !== held.toSorted().join()) {
      faults.push(`Clients have the plans ${held.join()}, and pay ${ids.join()}`)
    }
    for (const { userId, personalData: { name }, subscriptionData: { purchasedAddons = [] } } of clients) {
      const paid = orders.filter(({ accountId, state, goods }) =>
        accountId === userId && state === 'paid' && goods.kind === 'product')
      if (paid.length !== purchasedAddons.length) {
        faults.push(`${name} has paid ${paid.length} products, and has ${purchasedAddons.length}`)
      }
    }
    if (faults.length) throw new Error(faults.join('\n'))
  },
}
