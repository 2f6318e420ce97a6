import type { Order } from '@/collections/orders'
import type { Job } from '@/server/platform/jobs'
import { KeyedLock } from '@/server/platform/keyedLock'
import { report } from '@/server/platform/report'
import type { Services } from '@/server/platform/services'
import { isReachable } from '../service/accounts'
import * as charging from '../service/charging'
import { Rejection, type Seller, Silence, wantsOwner } from '../service/client'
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
export const patience = 30 * 60_000
const overdue = 'El pago no se completó a tiempo. No se ha cobrado nada.'
const brokenDown = 'El servicio de pagos ha tenido un problema. No se ha cobrado nada. Vuelve a intentarlo.'

/** Makes calls for one order wait for each other. Only saves requests that the service would refuse as "in use". */
const lock = new KeyedLock()

/**
 * Settles an order. With a `reason` it is given up, unless it turns out to be paid. A `Silence` leaves it open, unless
 * the account will never answer again.
 */
export const settleOrder = (services: Services, orderId: string, reason?: string): Promise<Settlement> =>
  lock.run([orderId], async () => {
    const order = await note(services, orderId)
    if (order.state !== 'open') return outcomeOf(order)
    const seller = { settings: services.settings, account: order.account }
    const isOverdue = Date.now() - Date.parse(order.createdAt) > patience
    try {
      return await advance(services, seller, order, order.refusal ?? reason ?? (isOverdue ? overdue : undefined))
    } catch (error) {
      const isShutOut = isOverdue && error instanceof Silence && error.isForbidden && !(await isReachable(seller))
      if (!isShutOut) throw error
      return outcomeOf(await lose(services, order))
    }
  })

async function advance(services: Services, seller: Seller, order: Order, given?: string): Promise<Settlement> {
  let refusal = given
  if (!refusal) {
    const bill = await collect(services, seller, order).catch(refusedBill)
    if (bill.stage === 'paid') return outcomeOf(await deliver(services, seller, await note(services, order._id)))
    if (bill.stage === 'confirming') return { state: 'open', secret: bill.secret }
    if (bill.stage !== 'refused' && bill.stage !== 'void') return { state: 'open' }
    refusal = bill.stage === 'refused' ? bill.rejection.reason : overdue
  }
  return outcomeOf(await giveUp(services, seller, await note(services, order._id, { refusal })))
}

const outcomeOf = ({ state, refusal = overdue }: Order): Settlement =>
  state === 'dropped' ? { state, reason: refusal } : { state }

/** For `catch`: refuses the order. The service repeats an internal error for a day, so the buyer has to start again. */
function refusedBill(error: unknown): charging.Bill {
  if (error instanceof Silence && error.isRemembered) return { stage: 'refused', rejection: new Rejection(brokenDown) }
  if (error instanceof Rejection) return { stage: 'refused', rejection: error }
  throw error
}

/** Returns the stored order, after adding those of the fields that it lacks: the first value of a field counts. */
async function note(services: Services, orderId: string, fields?: Partial<Order>): Promise<Order> {
  const order = fields
    ? await step(services, ({ db }) =>
        db.orders.update(orderId, (stored) => void Object.assign(stored, { ...fields, ...stored })))
    : await services.db.orders.get(orderId)
  if (!order) throw new Error(`There is no order ${orderId}`)
  return order
}

/** Creates the customer, the invoice and the payment, as far as they are missing. */
async function collect(services: Services, seller: Seller, begun: Order): Promise<charging.Bill> {
  let order = begun
  if (!order.customer) order = await note(services, order._id, await charging.createCustomer(seller, order))
  if (!order.invoice) order = await note(services, order._id, await charging.drawBill(seller, order))
  const { invoice, refusal } = order
  if (refusal) throw new Rejection(refusal)
  if (!invoice) throw new Silence()

  let bill = await charging.billOf(seller, invoice)
  if (bill.stage === 'draft') bill = await complete(seller, order, invoice)
  if (bill.stage === 'unpaid') {
    expectPrice(order, bill.total)
    bill = await pay(seller, order, invoice, false)
  }
  return bill.stage === 'refused' && wantsOwner(bill.rejection) ? pay(seller, order, invoice, true) : bill
}

async function pay(seller: Seller, order: Order, invoice: string, mayAsk: boolean): Promise<charging.Bill> {
  const rejected = await charging.payBill(seller, order, invoice, mayAsk).catch(refusedBill)
  const bill = await charging.billOf(seller, invoice)
  // The service also rejects a payment that only waits for the bank. The invoice shows which it is.
  return rejected && (bill.stage === 'unpaid' || bill.stage === 'refused') ? rejected : bill
}

/** Turns the draft for a product into an invoice with exactly the price that was shown. */
async function complete(seller: Seller, order: Order, invoice: string): Promise<charging.Bill> {
  await charging.fillBill(seller, order)
  const draft = await charging.billOf(seller, invoice)
  if (draft.stage !== 'draft') return draft
  expectPrice(order, draft.total)
  if (draft.total !== order.cents) await charging.roundBill(seller, order, order.cents - draft.total)
  await charging.finaliseBill(seller, order, invoice)
  return charging.billOf(seller, invoice)
}

function expectPrice({ cents }: Order, total: number): void {
  if (Math.abs(total - cents) > 1) throw new Rejection('El importe no coincide con el precio. No se ha cobrado nada.')
}

/** Voids the invoice, and only then drops the order. If it was paid just before, the buyer gets the purchase. */
async function giveUp(services: Services, seller: Seller, given: Order): Promise<Order> {
  const mayBeLost = given.goods.kind === 'plan' && given.customer && !given.invoice
  const order = mayBeLost ? await note(services, given._id, await charging.findLostSubscription(seller, given)) : given
  const { invoice } = order
  if (!invoice) return drop(services, order)

  let bill = await charging.billOf(seller, invoice)
  if (bill.stage !== 'paid' && bill.stage !== 'void') {
    await charging.voidBill(seller, invoice, bill).catch(refusedBill)
    bill = await charging.billOf(seller, invoice)
  }
  if (bill.stage === 'paid') return deliver(services, seller, order)
  return bill.stage === 'void' ? drop(services, order) : order
}

/** Settles the orders that were left open by a closed page, a server that has ended, or a lost event. */
export const sweepOrders: Job = {
  at: '* * * * *',
  catchUpHours: 1,
  async run(services) {
    for (const { _id } of await services.db.orders.find({ state: 'open' }, [])) {
      await settleOrder(services, _id).catch((error: unknown) => {
        if (!(error instanceof Silence)) report(`Pedido ${_id}`, error)
      })
    }
  },
}
