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
 * Connects an owner's account at the payment service. On a platform with a client id the owner authorises it to use the
 * account. Any other platform creates one, which the owner fills in. Either way the owner comes back with a code.
 */

const page = z.url({ protocol: /^https?$/ }).max(500).transform((address) => address.replace(/[?#].*/, ''))

async function unconnected({ db, settings }: Services, teamId: string) {
  if (!settings.STRIPE_SECRET_KEY) throw new Refusal(notSetUp)
  const owner = await db.professionals.get(teamId, ['personalData.email', 'paymentsData'])
  if (!owner || owner.paymentsData?.stripe_user_id) throw new Refusal('Ya tienes una cuenta de pagos conectada.')
  return { email: owner.personalData.email, known: owner.paymentsData?.knownAccount }
}

export const connectingMethods = {
  /** Returns the address for the new window. `state` comes back with the code, so that the page knows its request. */
  startAccountConnection: method('owner', [text(200).min(1), page], async (context, state, returnTo) => {
    const { settings, caller: { teamId } } = context
    const { email, known } = await unconnected(context, teamId)
    if (settings.STRIPE_CLIENT_ID) return { url: accounts.authorisationAddress(settings, email, returnTo, state) }

    // An owner who has left the form half-way goes on with the same account.
    const isBegun = known && (await accounts.isReachable({ settings, account: known }))
    const account = isBegun ? known : await accounts.createAccount(settings, teamId, email)
    await step(context, (whole) => adopt(whole, teamId, account))
    const done = `${returnTo}?${new URLSearchParams({ code: 'onboarding', state })}`
    return { url: await accounts.onboardingAddress({ settings, account }, done, returnTo) }
  }, { ...waiting, anew: true }),

  expressAccountConnection: method('owner', [text(200).min(1)], async (context, code) => {
    const { db, settings, caller: { teamId } } = context
    // An event may have connected the account already. Using a code twice would end the connection.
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
 * Updates an owner's account: connects it when it can charge, and disconnects it when it has ended the platform's
 * access. While the service restricts it, it stays connected, and sells nothing.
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
  // No access may also mean a wrong key of the platform, so only the event that the access has ended counts.
  if (canCharge === undefined && ofAccount === 'updated') return
  await step(context, async (whole) => {
    const isNews = await setCharging(whole, owner._id, account, canCharge)
    if (isNews) whole.afterAnswer(async () => {
      const letter = restrictedLetter(await brandOfTeam(whole, owner._id), `${whole.settings.ROOT_URL}/pagos`)
      await whole.mail.send({ to: owner.personalData.email, ...letter })
    })
  })
}

/** Stores whether the account can charge, or is out of reach (undefined). Returns true if it is newly restricted. */
async function setCharging(
  { db }: TransactionContext, teamId: string, account: string, canCharge?: boolean,
): Promise<boolean> {
  let isNews = false
  await db.professionals.update(teamId, ({ paymentsData }) => {
    if (paymentsData?.knownAccount !== account) return
    // Read here, since the owner may have connected the account during the request to the service.
    const isRestricted = canCharge === false && !!paymentsData.stripe_user_id
    isNews = isRestricted && !paymentsData.cannotCharge
    paymentsData.stripe_user_id = canCharge || isRestricted ? account : undefined
    paymentsData.cannotCharge = isRestricted || undefined
  })
  return isNews
}

/** Gives the team this account. Plans and subscriptions of a former account do not exist on it, and so end. */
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
