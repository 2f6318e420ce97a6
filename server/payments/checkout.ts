import { z } from 'zod'
import { centsOf, isPrice, planCents, productPrice } from '@/both/payments/prices'
import { invalidCoupon, takesNoCards } from '@/both/payments/texts'
import { teamOf } from '@/both/people'
import { Refusal } from '@/both/platform/caller'
import { longestPassword } from '@/both/rules'
import type { Addon, Coupon, SubscriptionPlan } from '@/collections/payments'
import { signUpAnswers } from '@/server/clients/shared/enrolment'
import { emailAddress, flag, id, optional, readFrom, text } from '@/server/platform/arguments'
import { type Context, method } from '@/server/platform/declare'
import { limit } from '@/server/platform/limits/limits'
import { buy, newsOf, type Wish } from './orders/ordering'
import { plansOf } from './plans'
import { sellerOf } from './sellers'
import { findCoupon } from './service/catalogue'
import { openCardSetup } from './service/charging'
import type { Seller } from './service/client'
import { waiting } from './steps'

/** Methods for paying by card. Pages only name what is bought: its content and price are read from the database. */

const cardSetups = limit('card set-ups', {
  most: 300, per: 'hour', reason: 'Se han intentado demasiados pagos desde tu conexión.',
})
const wrongCodes = limit('promotion codes', { most: 100, per: 'hour', reason: 'Has probado demasiados códigos.' })

const code = text(200)
const signUp = optional(signUpAnswers.extend({ email: emailAddress, password: text(longestPassword) }))
/** The fields of the service's answer to the page that identify the card set-up, and prove whose it is. */
const setupResult = z.object({
  setupIntent: z.object({ id: z.string().regex(/^\w{1,200}$/), client_secret: optional(text(400)) }),
})

/** The terms of a coupon that the page has shown. Trainers change one by deleting it and using its code again. */
const couponTerms = z.object({
  amount_off: optional(z.number()),
  percent_off: optional(z.number()),
  duration: text(20),
  duration_in_months: optional(z.number()),
})
const isAsShown = (coupon: Coupon, shown: z.output<typeof couponTerms>) =>
  couponTerms.keyof().options.every((term) => coupon[term] === shown[term])

/** Options of methods that pay. `anew`: answers may hold secrets, and the order makes repeated calls count once. */
const paying = { ...waiting, anew: true }

async function sellerWith(context: Context, account: string): Promise<Seller> {
  const selector = { 'paymentsData.stripe_user_id': account }
  const owner = await context.db.professionals.findOne(selector, ['paymentsData.cannotCharge'])
  if (!owner || owner.paymentsData?.cannotCharge) throw new Refusal(takesNoCards)
  return sellerOf(context, owner._id)
}

const badCoupon = () => new Refusal(invalidCoupon, 'invalidCoupon')

/** Returns a valid coupon without the number of its uses, which is the trainer's business. Only wrong codes count. */
async function validCoupon({ limits, connection }: Context, seller: Seller, typed: string): Promise<Coupon> {
  const takeBack = limits.count(wrongCodes(connection.address))
  const coupon = await findCoupon(seller, typed.toUpperCase())
  if (!coupon?.valid || (coupon.amount_off && coupon.currency !== 'eur')) throw badCoupon()
  takeBack()
  const { name, amount_off, percent_off, duration, duration_in_months } = coupon
  return { id: coupon.id, name, amount_off, percent_off, duration, duration_in_months }
}

/** Returns a product, if the team sells it. A team sells the products of all its members. */
async function productOnSale({ db }: Context, teamId: string, addonId: string): Promise<Addon> {
  const addon = await db.addons.get(addonId)
  const maker = addon && (await db.professionals.get(addon.professionalId, ['subscriptionData.teamProfessional']))
  const isOfTeam = maker && teamOf(maker) === teamId
  if (!isOfTeam || addon.removed || !isPrice(addon.price)) throw new Refusal('Este producto ya no está a la venta.')
  return addon
}

export const checkoutMethods = {
  /** Opens a card set-up, despite its name. Nothing is charged by it. */
  createPaymentIntent: method('anyone', [id], async (context, account) => {
    context.limits.count(cardSetups(context.connection.address))
    return { client_secret: await openCardSetup(await sellerWith(context, account)) }
  }, paying),

  checkStripePromoCode: method('anyone', [code, id], async (context, typed, account) =>
    validCoupon(context, await sellerWith(context, account), typed), waiting),

  /** Returns the outcome of a payment, for the page to which the buyer comes back from the bank's app. */
  paymentNews: method('anyone', [id, optional(flag)], newsOf, paying),

  /** Returns an account's open payment, and where it was begun. A new visitor has an account then, but no role yet. */
  openPayment: method('account', [], async ({ db, caller }) => {
    const order = await db.orders.findOne({ openFor: caller.accountId }, ['teamId', 'goods'])
    const owner = order && (await db.professionals.get(order.teamId, ['personalData.subdomain']))
    const subdomain = owner?.personalData?.subdomain
    if (!order?.goods || !subdomain) return undefined
    const { kind, id: goodsId, name } = order.goods
    return { id: order._id, subdomain, kind, goodsId, name }
  }, { fleeting: true }),

  /** Buys a plan. Removed plans can still be bought by the links and offers that were given out. */
  createSubscriptionIntent: method(
    'anyone',
    [
      readFrom<SubscriptionPlan>()(z.object({ id })), id, signUp, setupResult,
      optional(code), optional(readFrom<Coupon>()(couponTerms)),
    ],
    (context, { id: goodsId }, teamId, answers, { setupIntent }, typed, shown) => {
      const quote: Wish['quote'] = async (seller) => {
        const plan = (await plansOf(context, teamId)).find((each) => each.id === goodsId)
        if (!plan) throw new Refusal('Este plan ya no existe.')
        const coupon = typed === undefined ? undefined : await validCoupon(context, seller, typed)
        if (coupon && shown && !isAsShown(coupon, shown)) throw badCoupon()
        return { goods: { kind: 'plan', ...plan }, coupon, cents: planCents(plan.price, coupon) }
      }
      return buy(context, { teamId, goodsId, setup: setupIntent, signUp: answers, quote }, 'active' as const)
    },
    paying,
  ),

  /** Buys a product. The page's prices are never charged, but compared: nobody pays one that was not shown. */
  createInvoiceAddonIntent: method(
    'anyone',
    [
      readFrom<Addon>()(z.object({ _id: id, price: text(20) })), id, setupResult,
      optional(readFrom<Coupon>()(z.object({ id: code }))), optional(text(20)), signUp,
    ],
    (context, shown, teamId, { setupIntent }, chosen, couponPrice, answers) => {
      const goodsId = shown._id
      const quote: Wish['quote'] = async (seller) => {
        const { name, description, price } = await productOnSale(context, teamId, goodsId)
        const coupon = chosen && (await validCoupon(context, seller, chosen.id))
        if (coupon?.duration === 'repeating') throw badCoupon()
        const cents = centsOf(productPrice(price, coupon))
        if (cents !== centsOf(productPrice(shown.price, coupon))) {
          throw new Refusal('El precio de este producto ha cambiado. Revísalo antes de pagar.')
        }
        if (coupon && couponPrice && cents !== centsOf(couponPrice)) throw badCoupon()
        return { goods: { kind: 'product', id: goodsId, name, description, price }, coupon, cents }
      }
      return buy(context, { teamId, goodsId, setup: setupIntent, signUp: answers, quote }, 'paid' as const)
    },
    paying,
  ),
}
