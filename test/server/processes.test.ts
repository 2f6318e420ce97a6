import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { Server } from '@/server/server'
import { testPage, testServer, unique } from './support'

/** The embedded database belongs to one process; a database server is shared by several. */
describe.runIf(process.env.TEST_DATABASE_URL)('two servers on one database', () => {
  let servers: Server[]
  beforeAll(async () => {
    servers = await Promise.all([testServer(), testServer()])
  })
  afterAll(() => Promise.all(servers.map((server) => server.close())))

  it('show each other the changes, and end a login everywhere', async () => {
    const [here, there] = servers.map(testPage) as [ReturnType<typeof testPage>, ReturnType<typeof testPage>]
    const email = `${unique('ana')}@example.com`
    await here.call('userSignup', email, 'secreto')
    await here.signIn(email, 'secreto')
    await there.signIn(email.toUpperCase(), 'secreto')
    await there.subscribe('account')
    const account = () => there.cache.collection('accounts').findOne()
    expect(account()?.roles).toEqual([])
    await servers[0]!.services.db.accounts.update(account()!._id, ({ roles }) => void roles.push('client'))
    await expect.poll(() => account()?.roles).toEqual(['client'])
    await here.call('changePassword', 'secreto', 'otra clave')
    await expect.poll(account).toBeUndefined()
    here.close()
    there.close()
  })
})
