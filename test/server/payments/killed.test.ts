import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Fault } from '@/server/demo/payments/standIn/standIn'
import { builtProgram, startCompanion } from '../../companion'
import { startTestServer, testMember, testPage } from '../support'
import { newSignUp, openShop, sweep } from './shop'
import { testStripe } from './stripe'

// Uses the real password hashes, since people also sign in at a server in another process.
vi.unmock('@/server/account/passwords')

const stripe = await testStripe()

function temporary(prefix: string): string {
  const folder = mkdtempSync(prefix)
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/** Leaves the nth request from now on without an answer, and resolves when it has come. */
const held = (nth: number, when: Fault['when']) => new Promise<'held'>((resolve) => {
  let count = 0
  stripe.setFaults(() => {
    if (++count !== nth) return undefined
    resolve('held')
    return { when, how: 'hangs' }
  })
})

it('If the server is killed at any step of a purchase, there is one charge and one purchase, or neither', async () => {
  const DATA_DIR = temporary(join(tmpdir(), 'korvana-killed-'))
  const environment = { ...stripe.environment, DATA_DIR, SECRET_KEY: '0'.repeat(64) }
  const start = () => startTestServer({ throwaway: false }, environment)
  const first = await start()
  const owner = await testMember(first, 'professional', 'Laura')
  const shop = await openShop(stripe, first, owner)
  owner.close()
  await first.close()

  const own = { PORT: '0', DATABASE_URL: process.env.TEST_DATABASE_URL, LIMIT_FACTOR: '1000', STRIPE_TIMEOUT: '600' }
  const program = builtProgram('test/server/payments/killableServer.ts')
  onTestFinished(program.remove)
  const mortal = startCompanion([process.execPath, program.path], { env: { ...environment, ...own } }, 'KILL')
  onTestFinished(mortal.end)
  const [, address = ''] = await mortal.printed(/Listening at (\S+) now/)

  // One buyer for each request of a purchase, stopped just before or after it, so that one kill hits them all.
  const buyers: { email: string; step: string; isOrdered: boolean }[] = []
  for (const kind of ['plan', 'product'] as const) {
    for (const when of ['before', 'after'] as const) {
      for (let nth = 1, isStopped = true; isStopped; nth++) {
        const [page, signUp] = [testPage({ address }), newSignUp()]
        const press = await shop.fillIn(page, kind, { signUp })
        isStopped = (await Promise.race([held(nth, when), press()])) === 'held'
        page.close()
        stripe.setFaults()
        // The first request only reads the card, so there is no order yet.
        buyers.push({ email: signUp.email, step: `${kind}, ${when} request ${nth}`, isOrdered: nth > 1 })
      }
    }
  }
  await mortal.end()

  const again = await start()
  onTestFinished(again.close)
  const { db } = again.services
  expect(shop.charges().length, 'charged and not delivered').toBeGreaterThan(await db.clients.count({}))
  await sweep(again)

  const desk = shop.desk()
  for (const { email, step, isOrdered } of buyers) {
    const client = await db.clients.findOne({ 'personalData.email': email })
    const { purchasedAddons = [], status } = client?.subscriptionData ?? {}
    const charges = desk.books.ledger.filter(({ customer }) => desk.get('customer', customer).email === email)
    const accounts = await db.accounts.count({ emailKey: email })
    expect([charges.length, purchasedAddons.length + Number(status === 'active'), accounts], step)
      .toEqual(isOrdered ? [1, 1, 1] : [0, 0, 0])
  }
  expect(desk.all('invoice').filter(({ status }) => status !== 'paid')).toEqual([])
})
