import { expect, it } from 'vitest'
import { memberPassword, unique } from '../support'
import { refused, testTeam } from '../team'

const { db, owner, client, newClient, visitor } = await testTeam()
const freeAddress = () => `${unique('nuevo')}@example.com`

it.each([
  ['addEmailClient', 'clients', await newClient('Ana')],
  ['addEmail', 'professionals', owner],
] as const)('%s moves login and record to the new address, and ends a link mailed to the old', async (...row) => {
  const [method, collection, member] = row
  const email = freeAddress()
  await db.accounts.update(member.accountId, (account) => {
    account.reset = { hash: 'mailed', expiresAt: '2999-01-01T00:00:00.000Z' }
  })

  expect(await member.call('removeEmail', email)).toEqual([{ address: member.email }])
  // A line that is lost between the two calls leaves the login as it was.
  await visitor().signIn(member.email, memberPassword)

  await member.call(method, ` ${email} `, memberPassword)
  await visitor().signIn(email.toUpperCase(), memberPassword)
  await expect(visitor().signIn(member.email, memberPassword)).rejects.toMatchObject(refused('incorrectos'))
  expect((await db[collection].get(member.id))?.personalData.email).toBe(email)
  expect((await db.accounts.get(member.accountId))?.reset).toBeUndefined()
})

it('addEmailClient refuses a bad or a foreign address', async () => {
  const other = await newClient('Bea')
  const cases = [['', 'no válido'], ['a@b.es, c@d.es', 'no válido'], [other.email.toUpperCase(), 'Ya existe']] as const
  for (const [email, reason] of cases) {
    await expect(client.call('addEmailClient', email, memberPassword)).rejects.toMatchObject(refused(reason))
  }
  // His own is not foreign.
  await client.call('addEmailClient', client.email, memberPassword)
  expect((await db.accounts.get(client.accountId))?.email).toBe(client.email)
})

it('Of two who ask for one address at once, one gets it', async () => {
  const [email, both] = [freeAddress(), [await newClient('Eva'), await newClient('Isa')]]
  const outcomes = await Promise.allSettled(both.map((member) => member.call('addEmailClient', email, memberPassword)))
  expect(outcomes.filter(({ status }) => status === 'rejected')).toMatchObject([{ reason: refused('Ya existe') }])
  expect(await db.clients.count({ 'personalData.email': email })).toBe(1)
})
