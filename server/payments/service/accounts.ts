import type { Settings } from '@/server/platform/settings'
import { askAsPlatform, NoAnswer, type Seller } from './client'

/** Gives trainers an account at the payment service, and access to its dashboard. */

/** Returns the address of the page on which trainers authorise the platform. It sends them back with a code. */
export function authorisationAddress(settings: Settings, email: string, returnTo: string, state: string): string {
  const query = { 'redirect_uri': returnTo, 'client_id': settings.STRIPE_CLIENT_ID, 'stripe_user[email]': email, state }
  const host = settings.STRIPE_ADDRESS || 'https://connect.stripe.com'
  return `${host}/express/oauth/authorize?${new URLSearchParams(query)}`
}

export async function accountOfCode(settings: Settings, code: string): Promise<string> {
  const granted = await askAsPlatform(settings, (stripe) =>
    stripe.oauth.token({ grant_type: 'authorization_code', code }))
  if (!granted.stripe_user_id) throw new NoAnswer()
  return granted.stripe_user_id
}

export async function createAccount(settings: Settings, teamId: string, email: string): Promise<string> {
  const made = await askAsPlatform(settings, (stripe) => stripe.v2.core.accounts.create({
    contact_email: email,
    dashboard: 'express',
    identity: { country: 'es' },
    configuration: { merchant: { capabilities: { card_payments: { requested: true } } } },
    // The trainer pays the service's fees, and the service bears the losses. An account's terms can never be changed.
    defaults: { currency: 'eur', responsibilities: { fees_collector: 'stripe', losses_collector: 'stripe' } },
    metadata: { team: teamId },
  }))
  return made.id
}

export async function onboardingAddress({ settings, account }: Seller, done: string, expired: string): Promise<string> {
  const link = await askAsPlatform(settings, (stripe) => stripe.v2.core.accountLinks.create({
    account,
    use_case: { type: 'account_onboarding', account_onboarding: { return_url: done, refresh_url: expired } },
  }))
  return link.url
}

/** Returns whether the account can charge, or nothing if the platform no longer has access to it. */
export const takesCards = ({ settings, account }: Seller): Promise<boolean | undefined> =>
  askAsPlatform(settings, (stripe) => stripe.accounts.retrieve(account))
    .then(({ charges_enabled }) => charges_enabled, (error: unknown) => {
      if (!(error instanceof NoAnswer && error.isForbidden)) throw error
      return undefined
    })

export const isReachable = async (seller: Seller): Promise<boolean> => (await takesCards(seller)) !== undefined

export const dashboardAddress = async ({ settings, account }: Seller): Promise<string> =>
  (await askAsPlatform(settings, (stripe) => stripe.accounts.createLoginLink(account))).url
