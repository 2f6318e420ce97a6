import type { AnyRecord } from '@/server/demo/payments/standIn/books'
import {
  addCard, addCoupon, addCustomer, addPrice, addProduct, addSetup, confirmSetup,
} from '@/server/demo/payments/standIn/catalogue'
import { addInvoice, pay } from '@/server/demo/payments/standIn/invoices'
import { subscribe } from '@/server/demo/payments/standIn/subscriptions'
import { invitation } from '../files/samples'
import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'
import { newSignUp } from './shop'
import { testCards, testStripe } from './stripe'

let stripe: Awaited<ReturnType<typeof testStripe>>

/** Without random faults, since each refusal has to come from a missing permission. */
export const environment = async () => (stripe = await testStripe('calm')).environment

const product = { name: 'Valoración', description: '', price: '30', visibleAllClients: 'true' }

export const addon = fixture(({ insert, trainer }) =>
  insert('addons', { ...product, visibleAllClients: true, professionalId: trainer.id, removed: false }))

const ownersAddon = fixture(({ insert, owner }) =>
  insert('addons', { ...product, visibleAllClients: true, professionalId: owner.id, removed: false }))

const plan = fixture(async ({ db, trainer, newId }) => {
  const sold = { id: newId(), name: 'Mensual', description: '', price: 30, frecuency: '1', removed: false }
  await db.professionals.update(trainer.id, (stored) => {
    stored.paymentsData = { products: [{ ...sold, stripePlan: '', stripeProduct: '' }] }
  })
  return sold.id
})

/** The connected payment account of the team, with a coupon and two plans on sale. */
const shop = fixture(async (team) => {
  const account = await stripe.connect(team)
  const desk = stripe.platform.desk(account)
  const { id: stripeProduct } = addProduct(desk, 'Mensual')
  const sold = (price: number) => ({
    id: team.newId(), name: 'Mensual', description: 'Todo', price, frecuency: '1', removed: false,
    stripeProduct, stripePlan: addPrice(desk, stripeProduct, price * 100, 1).id,
  })
  const [cheap, dear] = [sold(30), sold(50)]
  await team.db.professionals.update(team.owner.id, ({ paymentsData }) => void (paymentsData!.products = [cheap, dear]))
  const coupon = addCoupon(desk, { id: team.newId().toUpperCase(), duration: 'once', percent_off: 10 }).id
  return { account, desk, cheap, dear, coupon }
})
const connected = { by: 'owner', given: ({ team }: Own) => shop(team) } as const

/** Returns a sample for a list that continues after an entry of the account. */
const after = (kind: 'balance_transaction' | 'payment_intent' | 'payout') => ({
  by: 'owner',
  async args({ team }: Own): Promise<[string]> {
    const { desk } = await shop(team)
    return [desk.add({ ...desk.head(kind, 'listed') } as AnyRecord).id]
  },
}) as const

const subscription = fixture(async ({ db, team, client }) => {
  const { desk, cheap } = await shop(team)
  const { id: customer } = addCustomer(desk, {})
  const card = addCard(desk, testCards.pays, customer).id
  const { id, latest_invoice } = subscribe(desk, { customer, card, price: cheap.stripePlan })
  pay(desk, desk.get('invoice', latest_invoice), card)
  await db.clients.update(client.id, ({ subscriptionData }) => {
    Object.assign(subscriptionData, { status: 'active', stripeSubscription: id })
  })
  return id
})
const subscribed = async (own: Own): Promise<[string, string]> => [own.client.id, await subscription(own)]

/** A card set-up of the team, and not of the buyer: anybody who has its secret may use it. */
const setup = fixture(async (team) => {
  const { desk } = await shop(team)
  const { id, client_secret } = confirmSetup(desk, addSetup(desk, {
    openedAt: new Date().toISOString(),
  }), testCards.pays)
  return { setupIntent: { id, client_secret } }
})

const sellsToAnybody = { by: 'visitor', open: 'Anybody may buy from a trainer' } as const
const buying = {
  ...sellsToAnybody,
  writes: ['orders', 'accounts', 'clients'],
} satisfies MethodSamples['createSubscriptionIntent']

const invited = async (own: Own) => ({ ...newSignUp(), invitation: await invitation(own) })

export const methods: MethodSamples = {
  startAccountConnection: { by: 'owner', args: () => ['estado', 'https://example.com/pagos'] },
  expressAccountConnection: {
    by: 'owner',
    args: () => ['onboarding'],
    given: ({ db, owner }) => db.professionals.update(owner.id, (stored) => {
      stored.paymentsData = { knownAccount: stripe.platform.open().account }
    }),
  },
  stripeCreateLoginLink: connected,
  stripeRetrieveBalance: connected,
  stripeBalanceTransactionsList: after('balance_transaction'),
  stripePaymentIntentsList: after('payment_intent'),
  stripePayoutsList: after('payout'),
  stripePayoutsListInTransit: connected,
  stripeCouponList: connected,
  stripeInvoicesList: {
    by: 'owner',
    async args({ team }) {
      const { desk } = await shop(team)
      return [false, addInvoice(desk, addCustomer(desk, {}).id).id]
    },
  },
  countAllClients: { by: 'owner' },
  modifyMaxActiveClients: { by: 'owner', args: () => ['10'] },

  addSubscriptionPlan: {
    ...connected, args: () => [{ name: 'Anual', description: 'Todo', price: 300, frecuency: '12' }],
  },
  updateSubscriptionPlan: {
    by: 'owner', args: async ({ team }) => [{ id: (await shop(team)).cheap.id, name: 'Otro', description: 'Más' }],
  },
  addCouponToStripe: { ...connected, args: () => [{ id: 'VERANO', duration: 'once', percent_off: '10' }] },
  stripeCouponDelete: {
    by: 'owner', args: async ({ team }) => [(await shop(team)).coupon], ignores: 'Searches only his account',
  },

  sendPlanToActiveGuest: { by: 'trainer', args: async ({ client, team }) => [client.id, (await shop(team)).cheap.id] },
  updateOfferedPlans: { by: 'member', args: ({ client }) => ['plan', client.id] },
  stripeCancelSubscription: { by: 'member', args: subscribed },
  stripeReactivateSubscription: { by: 'member', args: subscribed },
  stripeChangeToGuest: { by: 'trainer', args: subscribed },
  stripeInitiateService: { by: 'trainer', given: subscription, args: ({ client }) => [client.id] },
  stripeServiceHadBegun: { by: 'trainer', given: subscription, args: ({ client }) => [client.id] },
  stripeCreditReturned: {
    by: 'trainer',
    given: ({ db, client }) =>
      db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.credit = 990)),
    args: ({ client }) => [client.id, 990],
  },
  stripeChangeToOtherSub: {
    by: 'trainer', args: async (own) => [...(await subscribed(own)), (await shop(own.team)).dear.id],
  },

  createPaymentIntent: { ...sellsToAnybody, args: async ({ team }) => [(await shop(team)).account] },
  checkStripePromoCode: {
    ...sellsToAnybody, args: async ({ team }) => [(await shop(team)).coupon, (await shop(team)).account],
  },
  createSubscriptionIntent: [
    { ...buying, args: async (own) => [
      { id: (await shop(own.team)).cheap.id }, own.owner.id, await invited(own), await setup(own.team),
    ] },
    { by: 'client', args: async ({ team, owner }) => [
      { id: (await shop(team)).cheap.id }, owner.id, undefined, await setup(team),
    ] },
  ],
  createInvoiceAddonIntent: [
    { ...buying, args: async (own) => [
      { _id: await addon(own), price: '30' }, own.owner.id, await setup(own.team), null, null, await invited(own),
    ] },
    { by: 'client', args: async ({ team, owner }) => [
      { _id: await ownersAddon(team), price: '30' }, owner.id, await setup(team),
    ] },
  ],

  paymentNews: {
    by: 'visitor', open: 'Anybody with the id of an order may see its state', writes: ['orders'],
    args: async ({ team }) => [(await setup(team)).setupIntent.id],
  },
  openPayment: { by: 'member' },

  addAddonProduct: { by: 'trainer', args: () => [product] },
  updateAddonProduct: { by: 'trainer', args: async (own) => [await addon(own), product] },
  daleteAddonProduct: { by: 'trainer', args: async (own) => [await addon(own)] },
  updateRemovedPlanField: { by: 'trainer', args: async (own) => [await plan(own)] },
}

export const publications: PublicationSamples = {
  allActiveAddonsForProfessional: { by: 'trainer', given: addon },
  allActiveAddonsForClient: { by: 'client', given: ({ team }) => ownersAddon(team) },
  addonById: { by: 'visitor', args: async (own) => [await addon(own)], open: 'Anybody may buy it' },
}
