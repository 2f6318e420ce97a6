import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, afterEach, beforeEach, expect } from 'vitest'
import { isRecord } from '@/both/platform/selector'
import { testCards } from '@/server/demo/payments/standIn/cards'
import { startStandIn } from '@/server/demo/payments/standIn/standIn'
import type { ServerStore } from '@/server/platform/database/store'
import { luckOf } from '../../luck'
import { badManners } from './manners'

export { testCards }

interface Team {
  db: ServerStore
  owner: { id: string }
  /** With it, events are sent there from now on. */
  server?: { address: string }
}

const forNow = /no responde|ha tenido un problema|no lo ha aceptado|Espera unos minutos/

/**
 * The payment service's stand-in, for a whole test file. Start the server with its `environment`. It is as ill-mannered
 * as what it stands for, unless the file needs it calm, or so discreet that nobody has to press a button again.
 */
export async function testStripe(mood?: 'calm' | 'discreet') {
  const standIn = await startStandIn()
  const { platform, events, environment } = standIn
  let isIllMannered = false
  const trouble = (rule?: Parameters<typeof standIn.trouble>[0]) => {
    isIllMannered = false
    events.luck = undefined
    return standIn.trouble(rule)
  }
  beforeEach(() => {
    if (mood === 'calm') return
    const luck = luckOf(`payment service, ${expect.getState().currentTestName}`)
    trouble(badManners(luck, mood === 'discreet'))
    isIllMannered = true
    events.luck = luck
  })
  afterEach(() => trouble())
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
    /** From now on it behaves: but for what the rule says goes wrong, all goes well. */
    trouble,
    /** Who is told to try again, as the service has not answered, or done only now what was asked before, does so. */
    async insist<R>(work: () => Promise<R>): Promise<R> {
      for (let tries = isIllMannered ? 20 : 0; tries > 0; tries--) {
        const answer = await work().catch((error: unknown) => {
          if (!isRecord(error) || !forNow.test(String(error.reason))) throw error
          return 'pending' as const
        })
        if (answer !== 'pending') return answer as R
        // By then a late effect has come: it would undo what he does next.
        await pause(60)
      }
      return work()
    },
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
