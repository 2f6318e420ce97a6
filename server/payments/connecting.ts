import { z } from 'zod'
import { isRunning } from '@/both/payments/renewal'
import { notSetUp } from '@/both/payments/texts'
import { Refusal } from '@/both/platform/caller'
import { present } from '@/both/platform/selector'
import { now } from '@/collections/types'
import { text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { brandOfTeam } from '@/server/platform/mail/brand'
import type { Services } from '@/server/platform/services'
import type { TransactionContext } from '@/server/platform/transaction'
import { restrictedLetter } from './letters'
import { sellerOf } from './sellers'
import * as accounts from './service/accounts'
import type { News } from './service/events'
import { step, waiting } from './steps'

/**
 * How an owner's account at the payment service is connected. A platform with a client id lets him authorise it; any
 * other makes the account and has him fill it in. Either way he comes back to the page with a code.
 */

const page = z.url({ protocol: /^https?$/ }).max(500).transform((address) => address.replace(/[?#].*/, ''))

async function unconnected({ db, settings }: Services, teamId: string) {
  if (!settings.STRIPE_SECRET_KEY) throw new Refusal(notSetUp)
  const owner = await db.professionals.get(teamId, ['personalData.email', 'paymentsData'])
  if (!owner || owner.paymentsData?.stripe_user_id) throw new Refusal('Ya tienes una cuenta de pagos conectada.')
  return { email: owner.personalData.email, known: owner.paymentsData?.knownAccount }
}

export const connectingMethods = {
  /** Where to send the window. `state` comes back with it, so that the page knows its own errand. */
  startAccountConnection: method('owner', [text(200).min(1), page], async (context, state, returnTo) => {
    const { settings, caller: { teamId } } = context
    const { email, known } = await unconnected(context, teamId)
    if (settings.STRIPE_CLIENT_ID) return { url: accounts.authorisationAddress(settings, email, returnTo, state) }

    // Who has left the form half-way goes on with the same account.
    const isBegun = known && (await accounts.isReachable({ settings, account: known }))
    const account = isBegun ? known : await accounts.createAccount(settings, teamId, email)
    await step(context, (whole) => adopt(whole, teamId, account))
    const done = `${returnTo}?${new URLSearchParams({ code: 'onboarding', state })}`
    return { url: await accounts.onboardingAddress({ settings, account }, done, returnTo) }
  }, { ...waiting, anew: true }),

  expressAccountConnection: method('owner', [text(200).min(1)], async (context, code) => {
    const { db, settings, caller: { teamId } } = context
    // The service's event may have been quicker than the page; and a code that is used twice revokes the connection.
    if ((await db.professionals.get(teamId, ['paymentsData']))?.paymentsData?.stripe_user_id) return
    const { known } = await unconnected(context, teamId)
    const account = settings.STRIPE_CLIENT_ID ? await accounts.accountOfCode(settings, code) : known
    if (!account || !(settings.STRIPE_CLIENT_ID || (await accounts.takesCards({ settings, account })))) {
      throw new Refusal('Tu cuenta de pagos todavía no puede cobrar. Completa sus datos o espera a que se verifiquen.')
    }
    await step(context, async (whole) => {
      await adopt(whole, teamId, account)
      await setCharging(whole, teamId, account, true)
    })
  }, waiting),

  stripeCreateLoginLink: method('owner', [], async (context) =>
    ({ url: await accounts.dashboardAddress(await sellerOf(context, context.caller.teamId)) }),
  { ...waiting, anew: true }),
}

/**
 * An account that has become able to charge is connected; one that has shut the platform out no longer is. One that the
 * service has restricted sells nothing meanwhile.
 */
export async function followAccount(
  context: Services | TransactionContext, { account, ofAccount }: News,
): Promise<void> {
  const owner = await context.db.professionals.findOne(
    { 'paymentsData.knownAccount': account },
    ['personalData.email'],
  )
  if (!owner) return
  const canCharge = await accounts.takesCards({ settings: context.settings, account })
  // A wrong key of the platform's shuts it out as well.
  if (canCharge === undefined && ofAccount === 'updated') return
  await step(context, async (whole) => {
    const isNews = await setCharging(whole, owner._id, account, canCharge)
    if (isNews) whole.afterAnswer(async () => {
      const letter = restrictedLetter(await brandOfTeam(whole, owner._id), `${whole.settings.ROOT_URL}/pagos`)
      await whole.mail.send({ to: owner.personalData.email, ...letter })
    })
  })
}

/** Tells whether it is restricted since now. One of which nobody knows has shut the platform out. */
async function setCharging(
  { db }: TransactionContext, teamId: string, account: string, canCharge?: boolean,
): Promise<boolean> {
  let isNews = false
  await db.professionals.update(teamId, ({ paymentsData }) => {
    if (paymentsData?.knownAccount !== account) return
    // Its owner may have connected it while the service was being asked.
    const isRestricted = canCharge === false && !!paymentsData.stripe_user_id
    isNews = isRestricted && !paymentsData.cannotCharge
    paymentsData.stripe_user_id = canCharge || isRestricted ? account : undefined
    paymentsData.cannotCharge = isRestricted || undefined
  })
  return isNews
}

/** Makes it the team's account. Plans and subscriptions of a former one mean nothing on it. */
async function adopt({ db, lock }: TransactionContext, teamId: string, account: string): Promise<void> {
  await lock(`payment account ${account}`)
  const holder = await db.professionals.findOne({ 'paymentsData.knownAccount': account }, [])
  if (holder?._id === teamId) return
  if (holder) throw new Refusal('Esta cuenta de pagos ya es de otro entrenador.')

  await db.professionals.update(teamId, (owner) => {
    const { products, stripe_user_id } = owner.paymentsData ?? {}
    if (stripe_user_id) throw new Refusal('Ya tienes una cuenta de pagos conectada.')
    for (const plan of products ?? []) if (!plan.removed) Object.assign(plan, { removed: true, updateAt: now() })
    owner.paymentsData = { ...owner.paymentsData, knownAccount: account }
  })
  const customers = { 'subscriptionData.professionalId': teamId, 'subscriptionData.stripeCustomer': present }
  await db.clients.updateAll(customers, ({ subscriptionData: plan }) => {
    if (isRunning(plan)) Object.assign(plan, { status: 'canceled', canceled_at: now() })
    plan.stripeCustomer = plan.stripeSubscription = undefined
  })
}
