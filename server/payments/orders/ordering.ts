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
import { type Seller, Silence } from '../service/client'
import { step } from '../steps'
import { type Buyer, buyerOf, type SignUp } from './buyers'
import { patience, type Settlement, settleOrder } from './settle'

/** From a buyer's press to his order. Whatever can be refused is refused here, before any money moves. */

export interface Wish {
  teamId: string
  /** Of the plan or the product. */
  goodsId: string
  setup: { id: string; client_secret?: string }
  signUp?: SignUp
  /** What it is and costs, by the server's own records. */
  quote(seller: Seller): Promise<Pick<Order, 'goods' | 'coupon' | 'cents'>>
}

/** Not known yet; or the buyer's bank wants to ask him, after which the page makes the same call again. */
type Unfinished = 'pending' | { confirm: string }

const newOrders = limit('orders', {
  most: 300, per: 'hour', reason: 'Se han intentado demasiados pagos desde tu conexión.',
})

/** A buyer's presses wait for each other, and so get a plain answer. Across processes the database refuses them. */
const lock = new KeyedLock()

/** Cents. The payment service charges no less, but would add them to the buyer's next invoice. */
const leastCharge = 50

const givenUp = 'Has empezado otro pago. Este no se ha cobrado.'

const badCard = () => new Refusal('No hemos podido comprobar la tarjeta. Vuelve a intentarlo.')

/** Any number of calls with one card set-up are one order. A refusal always means that this one charged nothing. */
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
 * How an order stands, for a buyer whose page has gone meanwhile: the id is all that his new one knows. If he wants it
 * no more, it is given up, unless it turns out paid.
 */
export async function newsOf(context: Context, orderId: string, isUnwanted = false): Promise<Settlement | undefined> {
  const { db, caller } = context
  const order = await db.orders.get(orderId, ['accountId'])
  if (!order || (caller.kind !== 'visitor' && caller.accountId !== order.accountId)) return undefined
  const settled = await settleOrder(context, orderId, isUnwanted ? givenUp : undefined).catch(notKnown)
  if (settled.state === 'paid') await noteTold(context, orderId)
  return settled
}

/** Once an order stands, no failure of ours or of the connection means that it has failed. */
function notKnown(error: unknown): Settlement {
  if (!(error instanceof Silence)) report('Pedido', error)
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
    // The same press may have reached another process first, and what refuses it here is its own purchase.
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
  if (quote.cents && quote.cents < leastCharge) {
    if (quote.coupon) throw new Refusal(invalidCoupon, 'invalidCoupon')
    throw new Refusal('Con tarjeta no se puede pagar menos de 0,50 €.')
  }
  const admit = await buyer.prepare(quote.goods, seller)
  await step(context, async (whole) => {
    const admitted = await admit(whole)
    // Asked again now that he is held: another process may have sold it to him meanwhile.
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
 * Ends what the buyer has left open, in another tab or before a lost answer. If that has bought him the same thing and
 * he was never told, it is the order that he means.
 */
async function earlierAttempt(context: Context, accountId: string, goodsId: string, card: ConfirmedCard) {
  const { orders } = context.db
  // With this very card it is the same press, for which another process is still selling.
  const open = await orders.findOne({ openFor: accountId, secretHash: not(hashToken(card.secret)) }, [])
  if (open) {
    let settled = await settleOrder(context, open._id).catch(notKnown)
    if (settled.state === 'open') settled = await settleOrder(context, open._id, givenUp).catch(notKnown)
    if (settled.state === 'open') throw new Refusal(paymentUnderWay)
  }
  const lately = from(new Date(Date.now() - patience).toISOString())
  const untold = await orders.findOne(
    { accountId, 'state': 'paid', 'goods.id': goodsId, 'closedAt': lately, 'toldAt': missing },
    [],
  )
  if (untold) return untold._id
  // His page was open before that purchase: a second tab, not a second wish.
  if (await paidSince(context, accountId, goodsId, card.openedAt)) throw boughtAlready()
  return undefined
}
