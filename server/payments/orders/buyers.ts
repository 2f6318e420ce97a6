import { isRunning } from '@/both/payments/renewal'
import { hasPlan, paymentUnderWay } from '@/both/payments/texts'
import { storedName } from '@/both/people'
import { Refusal } from '@/both/platform/caller'
import type { FirstAnswers } from '@/collections/clients'
import type { Goods, Order } from '@/collections/orders'
import { emailKey } from '@/server/account/shared/addresses'
import { newAccount } from '@/server/account/shared/newcomers'
import { holdAccount, provenAccount } from '@/server/account/shared/payers'
import { expectFreePlace, ownerOf } from '@/server/clients/shared/enrolment'
import { holdsPlace } from '@/server/clients/shared/teamClients'
import type { Context } from '@/server/platform/declare'
import type { TransactionContext } from '@/server/platform/transaction'
import { knowsCustomer } from '../service/charging'
import type { Seller } from '../service/client'

/** The people who may buy from a team: its own clients, and visitors, who become clients by the purchase. */

export type SignUp = FirstAnswers & { email: string; password: string }

type Admitted = Pick<Order, 'accountId' | 'payer' | 'newcomer' | 'isReturning' | 'customer'>

export interface Buyer {
  /** Identifies the buyer. It is the same on all pages of one person. */
  name: string
  /** Returns the id of the buyer's account, if there is one yet. */
  accountId(): Promise<string | undefined>
  /** Returns the last check, for the transaction that stores the order. It reserves what the purchase will need. */
  prepare(goods: Goods, seller: Seller): Promise<(context: TransactionContext) => Promise<Admitted>>
}

export function buyerOf(context: Context, teamId: string, signUp?: SignUp): Buyer {
  const { caller } = context
  if (caller.kind === 'client' && caller.teamId === teamId) {
    return client(context, teamId, caller.accountId, caller.clientId)
  }
  if (caller.kind !== 'visitor') throw new Refusal('Con esta cuenta no puedes comprar a este entrenador.')
  if (!signUp) throw new Refusal('Completa primero el formulario de registro.')
  return visitor(context, teamId, signUp)
}

const client = (context: Context, teamId: string, accountId: string, clientId: string): Buyer => ({
  name: accountId,
  accountId: async () => accountId,
  async prepare(goods, seller) {
    const record = await context.db.clients.get(clientId, ['subscriptionData.stripeCustomer'])
    const former = record?.subscriptionData?.stripeCustomer
    const gone = former && !(await knowsCustomer(seller, former)) ? former : undefined
    return async (whole) => {
      const isPlan = goods.kind === 'plan'
      if (isPlan) await whole.lock(`places ${teamId}`)
      const held = await whole.db.clients.update(clientId, () => {})
      if (!held) throw new Refusal('No encontramos tu perfil.')
      const { personalData: { email }, subscriptionData } = held
      if (isPlan && isRunning(subscriptionData)) throw new Refusal(hasPlan)
      const isReturning = (isPlan && !(await holdsPlace(whole, clientId))) || undefined
      if (isReturning) await expectFreePlace(whole, await ownerOf(whole, teamId))
      const customer = subscriptionData.stripeCustomer === gone ? undefined : subscriptionData.stripeCustomer
      const { credit } = subscriptionData
      return { accountId, payer: { name: storedName(held), email, balance: credit && -credit }, customer, isReturning }
    }
  },
})

/** Creates the visitor's account before the charge, without a role: nobody can take the address during the payment. */
const visitor = (context: Context, teamId: string, { email, password, ...answers }: SignUp): Buyer => ({
  // Contains the password: somebody who only knows the address must not be able to hold up the buyer's calls.
  name: `${emailKey(email)} ${password}`,
  accountId: async () => (await provenAccount(context, email, password))?._id,
  async prepare() {
    const known = await provenAccount(context, email, password)
    const account = known ?? (await newAccount(context.connection, email, password))
    return async (whole) => {
      await whole.lock(`places ${teamId}`)
      if (!(await holdAccount(whole, account, !known))) throw new Refusal(paymentUnderWay)
      await expectFreePlace(whole, await ownerOf(whole, teamId))
      const payer = { name: `${answers.name} ${answers.surname}`, email: account.email }
      return { accountId: account._id, payer, newcomer: { answers, hasMadeAccount: !known } }
    }
  },
})
