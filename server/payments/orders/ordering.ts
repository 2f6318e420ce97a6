import { isPayable, payableRule } from '@/both/payments/prices'
import { invalidCoupon, paymentUnderWay } from '@/both/payments/texts'
import { Refusal } from '@/both/platform/caller'
import { from, missing, not } from '@/both/platform/selector'
import type { Order } from '@/collections/orders'
import { now } from '@/collections/types'
import { Duplicate } from '@/server/platform/database/store'
import type { Context } from '@/server/platform/declare'
import { KeyedLock } from '@/server/platform/keyedLock'
import { limit } from '@/server/platform/limits/limits'
import { report } from '@/server/platform/report'
import { hashToken } from '@/server/platform/tokens'
import { sellerOf } from '../sellers'
import { type ConfirmedCard, confirmedCard } from '../service/charging'
import { NoAnswer, type Seller } from '../service/client'
import { step } from '../steps'
import { type Buyer, buyerOf, type SignUp } from './buyers'
import { orderTimeout, type Settlement, settleOrder } from './settle'

/** Turns a buyer's click into an order. Everything that can be refused is refused here, before any money moves. */

export interface Wish {
  teamId: string
  /** The id of the plan or the product. */
  goodsId: string
  setup: { id: string; client_secret?: string }
  signUp?: SignUp
  /** Returns what is bought and what it costs, by the server's own records. */
  quote(seller: Seller): Promise<Pick<Order, 'goods' | 'coupon' | 'cents'>>
}

/** An outcome that is not known yet, or for which the bank wants a confirmation. Then the page repeats the call. */
type Unfinished = 'pending' | { confirm: string }

const newOrders = limit('orders', {
  most: 300, per: 'hour', reason: 'Se han intentado demasiados pagos desde tu conexión.',
})

/** Makes a buyer's calls wait for each other, for a clear answer. Across processes the database refuses the second. */
const lock = new KeyedLock()

const givenUp = 'Has empezado otro pago. Este no se ha cobrado.'

const badCard = () => new Refusal('No hemos podido comprobar la tarjeta. Vuelve a intentarlo.')

/** Buys something by card. Calls with one card set-up are one order. After a refusal, nothing was charged. */
export async function buy<Done>(context: Context, wish: Wish, done: Done): Promise<Done | Unfinished> {
  const buyer = buyerOf(context, wish.teamId, wish.signUp)
  return lock.run([buyer.name], async () => {
    const orderId = await orderOf(context, buyer, wish)
    const settled = await settleOrder(context, orderId).catch(notKnown)
    if (settled.state === 'dropped') throw new Refusal(settled.reason)
    if (settled.state === 'lost') return 'pending'
    if (settled.state === 'open') return settled.secret ? { confirm: settled.secret } : 'pending'
    await noteTold(context, orderId)
    return done
  })
}

const noteTold = (context: Context, orderId: string) =>
  step(context, ({ db }) => db.orders.update(orderId, (order) => void (order.toldAt ??= now()))).catch(notKnown)

/**
 * Returns the state of an order, for a buyer whose page was closed: the new page only knows its id. If the order is
 * unwanted, it is given up, unless it turns out to be paid.
 */
export async function newsOf(context: Context, orderId: string, isUnwanted = false): Promise<Settlement | undefined> {
  const { db, caller } = context
  const order = await db.orders.get(orderId, ['accountId'])
  if (!order || (caller.kind !== 'visitor' && caller.accountId !== order.accountId)) return undefined
  const settled = await settleOrder(context, orderId, isUnwanted ? givenUp : undefined).catch(notKnown)
  if (settled.state === 'paid') await noteTold(context, orderId)
  return settled
}

/** Returns `open`: neither an error of ours nor a lost connection means that a stored order has failed. */
function notKnown(error: unknown): Settlement {
  if (!(error instanceof NoAnswer)) report('Pedido', error)
  return { state: 'open' }
}

async function orderOf(context: Context, buyer: Buyer, wish: Wish): Promise<string> {
  const { db, caller, limits, connection } = context
  const { teamId, goodsId, setup } = wish
  const secretHash = hashToken(setup.client_secret ?? '')

  const known = await db.orders.get(setup.id)
  if (known) {
    const isHis = known.secretHash === secretHash && (caller.kind === 'visitor' || caller.accountId === known.accountId)
    if (!isHis || known.teamId !== teamId || known.goods.id !== goodsId) throw badCard()
    return known._id
  }

  limits.count(newOrders(connection.address))
  const seller = await sellerOf(context, teamId)
  const card = await confirmedCard(seller, setup.id)
  if (!card || hashToken(card.secret) !== secretHash) throw badCard()
  return newOrder(context, buyer, wish, seller, card).catch(async (error: unknown) => {
    // Another process may have handled the same click first. Then this refusal comes from its purchase.
    if (await db.orders.count({ '_id': setup.id, 'goods.id': goodsId })) return setup.id
    throw error
  })
}

async function newOrder(
  context: Context, buyer: Buyer, { teamId, goodsId, setup, quote: ask }: Wish, seller: Seller, card: ConfirmedCard,
): Promise<string> {
  const accountId = await buyer.accountId()
  const earlier = accountId && (await earlierAttempt(context, accountId, goodsId, card))
  if (earlier) return earlier

  const quote = await ask(seller)
  if (!isPayable(quote.cents)) {
    throw quote.coupon ? new Refusal(invalidCoupon, 'invalidCoupon') : new Refusal(payableRule)
  }
  const admit = await buyer.prepare(quote.goods, seller)
  await step(context, async (whole) => {
    const admitted = await admit(whole)
    // Checked again, after the buyer's record was locked: another process may have sold the same thing meanwhile.
    if (await paidSince(whole, admitted.accountId, goodsId, card.openedAt)) throw boughtAlready()
    await whole.db.orders.insert({
      _id: setup.id, state: 'open', secretHash: hashToken(card.secret), teamId, openFor: admitted.accountId,
      ...admitted, ...quote, account: seller.account, paymentMethod: card.paymentMethod, createdAt: now(),
    }).catch((error: unknown) => {
      throw error instanceof Duplicate ? new Refusal(paymentUnderWay) : error
    })
  })
  return setup.id
}

const boughtAlready = () => new Refusal('Acabas de hacer esta misma compra. No se te ha cobrado otra vez.')

const paidSince = ({ db }: Pick<Context, 'db'>, accountId: string, goodsId: string, since: string) =>
  db.orders.count({
    accountId, 'state': 'paid', 'goods.id': goodsId, 'anyOf': [{ closedAt: from(since) }, { toldAt: from(since) }],
  })

/**
 * Settles an order that the buyer has left open, in another tab or before a lost answer. If it has bought the same
 * thing, and the buyer was never told, its id is returned: this is the purchase that the buyer means.
 */
async function earlierAttempt(context: Context, accountId: string, goodsId: string, card: ConfirmedCard) {
  const { orders } = context.db
  // An order with the same card set-up is this same click, which another process is still handling.
  const open = await orders.findOne({ openFor: accountId, secretHash: not(hashToken(card.secret)) }, [])
  if (open) {
    let settled = await settleOrder(context, open._id).catch(notKnown)
    if (settled.state === 'open') settled = await settleOrder(context, open._id, givenUp).catch(notKnown)
    if (settled.state === 'open') throw new Refusal(paymentUnderWay)
  }
  const lately = from(new Date(Date.now() - orderTimeout).toISOString())
  const untold = await orders.findOne(
    { accountId, 'state': 'paid', 'goods.id': goodsId, 'closedAt': lately, 'toldAt': missing },
    [],
  )
  if (untold) return untold._id
  // The page was opened before that purchase, so this is a second tab, and not a second purchase.
  if (await paidSince(context, accountId, goodsId, card.openedAt)) throw boughtAlready()
  return undefined
}
