import { afterAll, afterEach } from 'vitest'
import { testCards } from '@/server/demo/payments/standIn/cards'
import { startStandIn } from '@/server/demo/payments/standIn/standIn'
import type { ServerStore } from '@/server/platform/database/store'

export { testCards }

interface Team {
  db: ServerStore
  owner: { id: string }
  /** With it, events are sent there from now on. */
  server?: { address: string }
}

/** The payment service's stand-in, for a whole test file. Start the server with its `environment`. */
export async function testStripe() {
  const standIn = await startStandIn()
  const { platform, events, environment } = standIn
  afterEach(() => standIn.trouble())
  afterAll(() => standIn.close())

  /** What the card field asks in a page. */
  async function fromField(account: string, path: string, secret: string, form: Record<string, string>) {
    const answer = await fetch(`${platform.address}/v1/${path.replace(':id', secret.split('_secret_')[0]!)}`, {
      method: 'POST',
      headers: { 'Authorization': `Bearer ${environment.STRIPE_KEY}`, 'Stripe-Account': account },
      body: new URLSearchParams({ client_secret: secret, ...form }),
    })
    return (await answer.json()) as { id: string; client_secret: string; status: string; error?: { code: string } }
  }

  return {
    ...standIn,
    /** Gives the owner a connected account. */
    async connect({ db, owner, server }: Team): Promise<string> {
      const { account } = platform.open()
      await db.professionals.update(owner.id, (stored) => {
        stored.paymentsData = { ...stored.paymentsData, stripe_user_id: account, knownAccount: account }
      })
      if (server) await events.sendTo(`${server.address}/api/stripe`)
      return account
    },
    /** The ledger: the cents of each charge, the oldest first. */
    charges: (account: string) => platform.desk(account).books.ledger.map(({ amount }) => amount),
    async confirmCard(account: string, secret: string, card: string = testCards.pays) {
      const setup = await fromField(account, 'setup_intents/:id/confirm', secret, {
        'payment_method_data[card][number]': card,
      })
      if (setup.status !== 'requires_action') return setup
      return fromField(account, 'setup_intents/:id/authenticate', secret, { outcome: 'approved' })
    },
    answerBank: (account: string, secret: string, outcome: 'approved' | 'denied') =>
      fromField(account, 'payment_intents/:id/authenticate', secret, { outcome }),
  }
}
