import type Stripe from 'stripe'
import { z } from 'zod'
import { type Books, Desk, Failure, invalid, newId, seconds } from './books'
import { type Endpoint, endpoint, text } from './endpoints'

/** All accounts of the stand-in, and the requests that the platform makes in its own name. */
export class Platform {
  /** The address of the stand-in, once it listens. */
  address = ''
  /** Accounts by the code with which their trainer was sent back to the platform. */
  readonly codes = new Map<string, string>()

  constructor(
    readonly accounts: Books[],
    private readonly tell: (account: string, event: Stripe.Event.Type, about: object) => void,
  ) {}

  open(chargesEnabled = true): Books {
    const books = { account: newId('acct'), chargesEnabled, isAuthorised: true, records: [], deleted: [], ledger: [] }
    this.accounts.push(books)
    return books
  }

  desk(account: string): Desk {
    const books = this.accounts.find((each) => each.account === account)
    if (!books?.isAuthorised) throw invalid(`The key has no access to account '${account}'.`, 'account_invalid', 403)
    return new Desk(books, seconds(), (event, about) => this.tell(account, event, about))
  }
}

const own = <Shape extends z.ZodRawShape>(...[shape, answer]: Parameters<typeof endpoint<Shape, Platform>>) =>
  endpoint(shape, answer)

export const platformEndpoints: Record<string, Endpoint<Platform>> = {
  'POST /oauth/token': own({ grant_type: z.literal('authorization_code'), code: text }, ({ codes }, { code }) => {
    const account = codes.get(code)
    if (!codes.delete(code)) {
      throw new Failure(400, { type: 'invalid_grant', message: 'Authorization code does not exist' })
    }
    return { stripe_user_id: account }
  }),

  'POST /v2/core/accounts': own({
    contact_email: text,
    dashboard: z.literal('express'),
    identity: z.object({ country: text }),
    configuration: z.object({ merchant: z.object({ capabilities: z.object({ card_payments: z.object({}) }) }) }),
    defaults: z.object({ responsibilities: z.object({ fees_collector: text, losses_collector: text }) }),
    metadata: z.record(text, text),
  }, (platform) => ({ id: platform.open(false).account, object: 'v2.core.account' })),

  'POST /v2/core/account_links': own({
    account: text,
    use_case: z.object({ account_onboarding: z.object({ return_url: text, refresh_url: text }) }),
  }, (platform, { account, use_case: { account_onboarding } }) => {
    const query = new URLSearchParams({ account: platform.desk(account).books.account, ...account_onboarding })
    return { url: `${platform.address}/onboarding?${query}` }
  }),

  'GET /v1/accounts/:id': own({}, (platform, _, id) =>
    ({ id, object: 'account', charges_enabled: platform.desk(id).books.chargesEnabled })),

  'POST /v1/accounts/:id/login_links': own({}, (platform, _, id) =>
    ({ url: `${platform.address}/dashboard/${platform.desk(id).books.account}` })),
}
