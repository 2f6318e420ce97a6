import { expect, it, vi } from 'vitest'
import { eachGirth } from '@/both/evolution/metrics'
import { applyAgain } from '@/client/platform/connection/optimistic'
import { longAgo, testTeam } from '../team'

const voucher = { name: 'Bono', sessions: '5', expirationDate: '' }
const stored = { ...voucher, id: 'voucher', consumedSessions: 0, createdAt: longAgo }
const { db, owner, client, insert } = await testTeam({ client: { subscriptionData: { sessionVouchers: [stored] } } })
await owner.subscribe('clientProfileByID', client.id)
// The caller's own records, from which the page knows who is calling.
const people = [(await db.accounts.get(owner.accountId))!, (await db.professionals.get(owner.id))!] as const
owner.cache.replace(0, [['accounts', [people[0]]], ['professionals', [people[1]]]])
const picture = await insert('Images', { meta: { type: 'bodyPhoto', clientId: client.id } })
const session = { sessionDate: longAgo, comment: '', professionalId: owner.id }

const shown = () => {
  const { evolution, subscriptionData } = owner.cache.collection('clients').get(client.id)!
  const { sessionVouchers = [] } = subscriptionData
  const sessions = sessionVouchers.flatMap(({ redeemDates = [] }) => redeemDates)
  return [evolution.checks, evolution.photos, sessions, sessionVouchers].map((list) => list?.length ?? 0)
}

it.each([
  ['check', () => owner.call('newBodyStats', client.id, false, { ...eachGirth(''), waist: '80', metrics: {} })],
  ['photo set', () => owner.call('newPhotosForClient', client.id, picture, undefined, undefined)],
  ['redeemed session', () => owner.call('redeemSessionVoucherToClient', client.id, 'voucher', session)],
  ['voucher', () => owner.call('addSessionVoucherToClient', client.id, voucher)],
])('A new %s is shown only once, even while the answer of the server is missing', async (_, add) => {
  const send = owner.connection.call.bind(owner.connection)
  const done = new Promise<() => void>((tell) => {
    vi.spyOn(owner.connection, 'call').mockImplementationOnce(async (...call) => {
      await send(...call)
      await new Promise<void>(tell)
    })
  })
  const before = shown()
  const added = add()
  const answer = await done
  await applyAgain()
  const meanwhile = shown()
  answer()
  await added
  expect(meanwhile).toEqual(shown())
  expect(meanwhile).not.toEqual(before)
})
