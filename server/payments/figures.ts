import { z } from 'zod'
import { Refusal } from '@/both/platform/caller'
import { teamCounts } from '@/server/clients/shared/teamClients'
import { flag, id, optional, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { sellerOf } from './sellers'
import { balanceOf, invoicesOf, paymentsOf, payoutsOf, transactionsOf } from './service/books'
import { couponsOf } from './service/catalogue'
import type { Seller } from './service/client'
import { waiting } from './steps'

/** Shows owners the figures of their business. No answer of the payment service is stored. */

const list = <T>(read: (seller: Seller) => Promise<T[]>) => method('owner', [], async (context) =>
  ({ data: await read(await sellerOf(context, context.caller.teamId)) }), waiting)

/** Makes a method that reads a part of a long list: the newest entries, or those after `last`. */
const part = <T>(read: (seller: Seller, last?: string) => Promise<T[]>) =>
  method('owner', [optional(id)], async (context, last) =>
    ({ data: await read(await sellerOf(context, context.caller.teamId), last) }), waiting)

export const figureMethods = {
  stripeRetrieveBalance: method('owner', [], async (context) =>
    balanceOf(await sellerOf(context, context.caller.teamId)), waiting),

  stripeBalanceTransactionsList: part(transactionsOf),
  stripePaymentIntentsList: part(paymentsOf),
  stripeCouponList: list(couponsOf),
  stripePayoutsList: part(payoutsOf),
  /** Filtered here, since the service cannot do it. */
  stripePayoutsListInTransit: list(async (seller) =>
    (await payoutsOf(seller)).filter(({ status }) => status === 'in_transit')),

  /** Returns the newest page of invoices, or the one just before or after an invoice. */
  stripeInvoicesList: method(
    'owner',
    [optional(flag), optional(z.union([id, z.literal(false)]))],
    async (context, loadNewer, cursor) => {
      const beside = cursor ? { [loadNewer ? 'ending_before' : 'starting_after']: cursor } : {}
      return invoicesOf(await sellerOf(context, context.caller.teamId), beside)
    },
    waiting,
  ),

  countAllClients: method('owner', [], (context) => teamCounts(context, context.caller.teamId), { fleeting: true }),

  /** Sets the number of places, as it was typed. -1 means no limit. */
  modifyMaxActiveClients: method('owner', [z.union([text(20), z.number()])], async ({ db, caller }, typed) => {
    if (!/^(-1|\d{1,6})$/.test(String(typed).trim())) throw new Refusal('Indica el número de plazas, sin decimales.')
    await db.professionals.update(caller.teamId, (owner) => {
      owner.paymentsData = { ...owner.paymentsData, maxActiveClients: Number(typed) }
    })
  }),
}
