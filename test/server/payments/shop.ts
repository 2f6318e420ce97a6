import { onTestFinished, vi } from 'vitest'
import type { Refusal } from '@/both/platform/caller'
import { sweepOrders } from '@/server/payments/orders/settle'
import type { Job } from '@/server/platform/jobs'
import type { Server } from '@/server/server'
import { type TestPage, testServer, unique } from '../support'
import { type Member, testTeam } from '../team'
import type { testStripe } from './stripe'

type StandIn = Awaited<ReturnType<typeof testStripe>>

export const newSignUp = () => ({
  name: 'Ana', surname: 'Sanz', email: `${unique('ana')}@example.com`, password: 'contraseña de Ana',
  birthdate: '1990-05-01', weight: '60', height: '165',
  parq1: 'no', parq2: 'no', parq3: 'no', parq4: 'no', parq5: 'no', parq6: 'no', parq7: 'no',
}) as const

export type SignUp = Omit<ReturnType<typeof newSignUp>, 'email' | 'password'> & { email: string; password: string }

export interface Purchase {
  signUp?: SignUp
  card?: string
  coupon?: string
}

/** Hides logged errors until the test ends, for tests in which the server has reason to log. */
export function hideErrors() {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  return logged
}

export const sweep = ({ services }: Pick<Server, 'services'>) => sweepOrders.run(services, new Date())

/** Runs a nightly job five times, since a request that fails in one night is repeated in the next. */
export async function someNights({ services }: Pick<Server, 'services'>, job: Job): Promise<void> {
  for (let night = 0; night < 5; night++) await job.run(services, new Date())
}

/** Returns the page of somebody who repeats calls that the payment service has not answered. */
function withRetries<Page extends TestPage>(stripe: StandIn, page: Page): Page {
  const call: TestPage['call'] = (name, ...args) => stripe.retry(() => page.call(name, ...args))
  return { ...page, call }
}

/** Connects the owner to a payment account, and puts a monthly plan and a product on sale, for 49.90 each. */
export async function openShop(stripe: StandIn, { services: { db } }: Server, seller: Member) {
  const owner = withRetries(stripe, seller)
  const account = await stripe.connect({ db, owner })
  const plan = await owner.call('addSubscriptionPlan', {
    name: 'Online', description: 'Chat', price: 49.9, frecuency: '1',
  })
  const product = await owner.call('addAddonProduct', {
    name: 'Consulta', description: 'Una hora', price: '49.90', visibleAllClients: 'true',
  })

  /** Opens a card page and fills it in. Returns its button as a function, which may be pressed on another page, too. */
  async function fillIn(page: TestPage, kind: 'plan' | 'product', { signUp, card, coupon }: Purchase = {}) {
    const open = async () => {
      const { client_secret } = await stripe.retry(() => page.call('createPaymentIntent', account))
      return { setupIntent: await stripe.confirmCard(account, client_secret, card) }
    }
    let opened = open()
    const pay = (on: TestPage, setup: Awaited<typeof opened>) => kind === 'plan'
      ? on.call('createSubscriptionIntent', plan, owner.id, signUp, setup, coupon)
      : on.call('createInvoiceAddonIntent', product, owner.id, setup, coupon ? { id: coupon } : null, null, signUp)
    const press = (on = page) => stripe.retry(async () => {
      const current = opened
      return pay(on, await current).catch((refusal: unknown) => {
        // Opens a new card set-up for the next press, as the page does.
        if (String((refusal as Refusal).reason).includes('ha tenido un problema') && opened === current) opened = open()
        throw refusal
      })
    })
    return Object.assign(press, { setup: await opened })
  }

  return {
    owner, account, plan, product, fillIn,
    buy: async (...given: Parameters<typeof fillIn>) => (await fillIn(...given))(),
    charges: () => stripe.charges(account),
    desk: () => stripe.platform.desk(account),
  }
}

/** Creates a team whose server uses the stand-in. Its events wait until a test delivers them with `deliverEvents`. */
export async function payingTeam(stripe: StandIn, environment: Record<string, string> = {}) {
  // The service's package still retries once, but does not wait for half a second before.
  const { default: Stripe } = await import('stripe')
  Stripe.prototype.getInitialNetworkRetryDelay = () => 0
  const team = await testTeam({}, () => testServer({ ...stripe.environment, ...environment }))
  const route = `${team.server.address}/api/stripe`
  async function deliverEvents() {
    await stripe.events.sendTo(route)
    await stripe.events.sendTo(undefined)
  }
  const newOwner: typeof team.newOwner = async (...given) => withRetries(stripe, await team.newOwner(...given))
  return {
    ...team,
    newOwner,
    newClient: async (...given: Parameters<typeof team.newClient>) =>
      withRetries(stripe, await team.newClient(...given)),
    route,
    newShop: async () => openShop(stripe, team.server, await newOwner('Laura')),
    deliverEvents,
    /** Delivers the events, or sometimes loses them. Sweeps then settle the orders within some minutes. */
    async deliverOrderEvents() {
      if ((stripe.events.random?.() ?? 1) > 0.2) return deliverEvents()
      stripe.events.dropWaiting()
      for (let minute = 0; minute < 10; minute++) await sweep(team.server)
    },
    planOf: async ({ id }: { id: string }) => (await team.db.clients.get(id))!.subscriptionData,
  }
}
