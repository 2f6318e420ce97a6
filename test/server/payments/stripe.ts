import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, afterEach, beforeEach, expect } from 'vitest'
import { isRecord } from '@/both/platform/selector'
import { testCards } from '@/server/demo/payments/standIn/cards'
import { startStandIn } from '@/server/demo/payments/standIn/standIn'
import type { ServerStore } from '@/server/platform/database/store'
import { randomOf } from '../../random'
import { randomFaults } from './faults'

export { testCards }

interface Team {
  db: ServerStore
  owner: { id: string }
  /** If given, events are sent to this server from now on. */
  server?: { address: string }
}

const forNow = /no responde|ha tenido un problema|no lo ha aceptado|Espera unos minutos/

/**
 * Starts a stand-in for the payment service for a whole test file. Pass its `environment` to the server. Like the real
 * service it has random faults, but none if `calm`, and none that force people to press again if `discreet`.
 */
export async function testStripe(mood?: 'calm' | 'discreet') {
  const standIn = await startStandIn()
  const { platform, events, environment } = standIn
  let hasRandomFaults = false
  const setFaults = (rule?: Parameters<typeof standIn.setFaults>[0]) => {
    hasRandomFaults = false
    events.random = undefined
    return standIn.setFaults(rule)
  }
  beforeEach(() => {
    if (mood === 'calm') return
    const luck = randomOf(`payment service, ${expect.getState().currentTestName}`)
    setFaults(randomFaults(luck, mood === 'discreet'))
    hasRandomFaults = true
    events.random = luck
  })
  afterEach(() => setFaults())
  afterAll(() => standIn.close())

  /** Sends a request like the card field in a page. */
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
    /** Ends the random faults. From now on only those of the rule occur. */
    setFaults,
    /** Repeats `work` like a person who is told to try again because the service has not answered, or is late. */
    async retry<R>(work: () => Promise<R>): Promise<R> {
      for (let tries = hasRandomFaults ? 20 : 0; tries > 0; tries--) {
        const answer = await work().catch((error: unknown) => {
          if (!isRecord(error) || !forNow.test(String(error.reason))) throw error
          return 'pending' as const
        })
        if (answer !== 'pending') return answer as R
        // Waits for late effects of this try, which would undo those of the next one.
        await pause(60)
      }
      return work()
    },
    /** Connects the owner to a payment account. */
    async connect({ db, owner, server }: Team): Promise<string> {
      const { account } = platform.open()
      await db.professionals.update(owner.id, (stored) => {
        stored.paymentsData = { ...stored.paymentsData, stripe_user_id: account, knownAccount: account }
      })
      if (server) await events.sendTo(`${server.address}/api/stripe`)
      return account
    },
    /** Returns the cents of each charge, the oldest first. */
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
