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
 * Takes an order as far as it can go, from wherever it was left. Two rules make that safe at any moment, in any number
 * of processes: payment is asked only for an invoice that stands in an order which is not given up, and an order is
 * dropped only when its invoice can no longer be paid.
 */

export type Settlement =
  | { state: 'paid' }
  | { state: 'lost' }
  | { state: 'dropped'; reason: string }
  /** `secret` lets the buyer's page show him his bank's question. */
  | { state: 'open'; secret?: string }

/** A buyer who has waited so long no longer expects a charge. */
export const patience = 30 * 60_000
const overdue = 'El pago no se completó a tiempo. No se ha cobrado nada.'
const brokenDown = 'El servicio de pagos ha tenido un problema. No se ha cobrado nada. Vuelve a intentarlo.'

/** Only spares the service requests that it would answer with "in use". */
const lock = new KeyedLock()

/**
 * With a `reason` the order is given up, unless it turns out paid. A `Silence` leaves it open, except that of an
 * account which will never answer again.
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

/** What the service would answer for a day with the same breakdown, its buyer does better to begin anew. */
function refusedBill(error: unknown): charging.Bill {
  if (error instanceof Silence && error.isRemembered) return { stage: 'refused', rejection: new Rejection(brokenDown) }
  if (error instanceof Rejection) return { stage: 'refused', rejection: error }
  throw error
}

/** The order as it stands, with those of the fields that it lacked: what was noted first holds. */
async function note(services: Services, orderId: string, fields?: Partial<Order>): Promise<Order> {
  const order = fields
    ? await step(services, ({ db }) =>
        db.orders.update(orderId, (stored) => void Object.assign(stored, { ...fields, ...stored })))
    : await services.db.orders.get(orderId)
  if (!order) throw new Error(`There is no order ${orderId}`)
  return order
}

/** Makes what is missing of customer, invoice and payment. */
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
  // The service rejects a payment that only waits for the bank, too: the invoice tells which it is.
  return rejected && (bill.stage === 'unpaid' || bill.stage === 'refused') ? rejected : bill
}

/** Makes a product's draft an invoice of the very price that was shown. */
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

/** Voids the invoice, and only then drops the order. If the payment was quicker, the buyer gets what he has paid. */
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

/** Finishes the orders whose page, server or event has gone. */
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
