import type { Order } from '@/collections/orders'
import type { Job } from '@/server/platform/jobs'
import { KeyedLock } from '@/server/platform/keyedLock'
import { report } from '@/server/platform/report'
import type { Services } from '@/server/platform/services'
import { isReachable } from '../service/accounts'
import * as charging from '../service/charging'
import { needsConfirmation, NoAnswer, Rejection, type Seller } from '../service/client'
import { step } from '../steps'
import { deliver, drop, lose } from './closing'

/**
 * Takes an order as far as possible, from wherever it was left. Two rules make this safe at any moment, and in any
 * number of processes. A payment is only requested for an invoice that is stored in its order, while the order is not
 * given up. And an order is only dropped when its invoice can no longer be paid.
 */

export type Settlement =
  | { state: 'paid' }
  | { state: 'lost' }
  | { state: 'dropped'; reason: string }
  /** With `secret` the buyer's page can show what the bank asks. */
  | { state: 'open'; secret?: string }

/** Milliseconds after which a buyer no longer expects a charge. */
export const orderTimeout = 30 * 60_000
const overdue = 'El pago no se completó a tiempo. No se ha cobrado nada.'
const brokenDown = 'El servicio de pagos ha tenido un problema. No se ha cobrado nada. Vuelve a intentarlo.'

/** Makes calls for one order wait for each other. Only saves requests that the service would refuse as "in use". */
const lock = new KeyedLock()

/**
 * Settles an order. With a `reason` it is given up, unless it turns out to be paid. A `NoAnswer` leaves it open, unless
 * the account will never answer again.
 */
export const settleOrder = (services: Services, orderId: string, reason?: string): Promise<Settlement> =>
  lock.run([orderId], async () => {
    const order = await orderWith(services, orderId)
    if (order.state !== 'open') return outcomeOf(order)
    const seller = { settings: services.settings, account: order.account }
    const isOverdue = Date.now() - Date.parse(order.createdAt) > orderTimeout
    try {
      return await advance(services, seller, order, order.refusal ?? reason ?? (isOverdue ? overdue : undefined))
    } catch (error) {
      const isShutOut = isOverdue && error instanceof NoAnswer && error.isForbidden && !(await isReachable(seller))
      if (!isShutOut) throw error
      return outcomeOf(await lose(services, order))
    }
  })

async function advance(services: Services, seller: Seller, order: Order, given?: string): Promise<Settlement> {
  let refusal = given
  if (!refusal) {
    const state = await collect(services, seller, order).catch(asRefused)
    if (state.stage === 'paid') return outcomeOf(await deliver(services, seller, await orderWith(services, order._id)))
    if (state.stage === 'confirming') return { state: 'open', secret: state.secret }
    if (state.stage !== 'refused' && state.stage !== 'void') return { state: 'open' }
    refusal = state.stage === 'refused' ? state.rejection.reason : overdue
  }
  return outcomeOf(await giveUp(services, seller, await orderWith(services, order._id, { refusal })))
}

const outcomeOf = ({ state, refusal = overdue }: Order): Settlement =>
  state === 'dropped' ? { state, reason: refusal } : { state }

/** For `catch`: refuses the order. The service repeats an internal error for a day, so the buyer has to start again. */
function asRefused(error: unknown): charging.InvoiceState {
  if (error instanceof NoAnswer && error.isRemembered) return { stage: 'refused', rejection: new Rejection(brokenDown) }
  if (error instanceof Rejection) return { stage: 'refused', rejection: error }
  throw error
}

/** Returns the stored order, after adding those of the fields that it lacks: the first value of a field counts. */
async function orderWith(services: Services, orderId: string, fields?: Partial<Order>): Promise<Order> {
  const order = fields
    ? await step(services, ({ db }) =>
        db.orders.update(orderId, (stored) => void Object.assign(stored, { ...fields, ...stored })))
    : await services.db.orders.get(orderId)
  if (!order) throw new Error(`There is no order ${orderId}`)
  return order
}

/** Creates the customer, the invoice and the payment, as far as they are missing. */
async function collect(services: Services, seller: Seller, begun: Order): Promise<charging.InvoiceState> {
  let order = begun
  if (!order.customer) order = await orderWith(services, order._id, await charging.createCustomer(seller, order))
  if (!order.invoice) order = await orderWith(services, order._id, await charging.createInvoice(seller, order))
  const { invoice, refusal } = order
  if (refusal) throw new Rejection(refusal)
  if (!invoice) throw new NoAnswer()

  let state = await charging.invoiceState(seller, invoice)
  if (state.stage === 'draft') state = await complete(seller, order, invoice)
  if (state.stage === 'unpaid') {
    expectPrice(order, state.total)
    state = await pay(seller, order, invoice, false)
  }
  return state.stage === 'refused' && needsConfirmation(state.rejection) ? pay(seller, order, invoice, true) : state
}

async function pay(seller: Seller, order: Order, invoice: string, mayAsk: boolean): Promise<charging.InvoiceState> {
  const rejected = await charging.payInvoice(seller, order, invoice, mayAsk).catch(asRefused)
  const state = await charging.invoiceState(seller, invoice)
  // The service also rejects a payment that only waits for the bank. The invoice shows which it is.
  return rejected && (state.stage === 'unpaid' || state.stage === 'refused') ? rejected : state
}

/** Turns the draft for a product into an invoice with exactly the price that was shown. */
async function complete(seller: Seller, order: Order, invoice: string): Promise<charging.InvoiceState> {
  await charging.addProduct(seller, order)
  const draft = await charging.invoiceState(seller, invoice)
  if (draft.stage !== 'draft') return draft
  expectPrice(order, draft.total)
  if (draft.total !== order.cents) await charging.roundInvoice(seller, order, order.cents - draft.total)
  await charging.finaliseInvoice(seller, order, invoice)
  return charging.invoiceState(seller, invoice)
}

function expectPrice({ cents }: Order, total: number): void {
  if (Math.abs(total - cents) > 1) throw new Rejection('El importe no coincide con el precio. No se ha cobrado nada.')
}

/** Voids the invoice, and only then drops the order. If it was paid just before, the buyer gets the purchase. */
async function giveUp(services: Services, seller: Seller, given: Order): Promise<Order> {
  const mayBeLost = given.goods.kind === 'plan' && given.customer && !given.invoice
  const order = mayBeLost
    ? await orderWith(services, given._id, await charging.findLostSubscription(seller, given))
    : given
  const { invoice } = order
  if (!invoice) return drop(services, order)

  let state = await charging.invoiceState(seller, invoice)
  if (state.stage !== 'paid' && state.stage !== 'void') {
    await charging.voidInvoice(seller, invoice, state).catch(asRefused)
    state = await charging.invoiceState(seller, invoice)
  }
  if (state.stage === 'paid') return deliver(services, seller, order)
  return state.stage === 'void' ? drop(services, order) : order
}

/** Settles the orders that were left open by a closed page, a server that has ended, or a lost event. */
export const sweepOrders: Job = {
  at: '* * * * *',
  catchUpHours: 1,
  async run(services) {
    for (const { _id } of await services.db.orders.find({ state: 'open' }, [])) {
      await settleOrder(services, _id).catch((error: unknown) => {
        if (!(error instanceof NoAnswer)) report(`Pedido ${_id}`, error)
      })
    }
  },
}
