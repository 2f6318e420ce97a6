import { expect, it, vi } from 'vitest'
import { unique } from '../support'
import { longAgo, type Member, testTeam } from '../team'
import { unreliableServer } from '../unreliableServer'

const record = {
  tags: ['b', 'a'],
  subscriptionData: {
    unreadPurchases: true,
    privateAddonsOffered: [{ addon: 'old', offerDate: longAgo }],
    sessionVouchers: [{ id: 'voucher', name: 'Bono', sessions: '5', consumedSessions: 2, createdAt: longAgo }],
  },
}
const {
  server, db, owner, collaborator, stranger, client, ...team
} = await testTeam({ client: record }, unreliableServer)
const { absentClient, read, givePhone, pushed, settled } = team

const trainee = (trainers: Member[]) => absentClient('Eva', trainers, record)
const product = { name: 'Nuevo', description: '', price: '25', visibleAllClients: 'no' }
const voucher = { name: 'Nuevo', sessions: '10', expirationDate: '2026-12-31' }

const bought = (fields: object) => ({ subscriptionData: fields })
const changes: [name: string, args: (id: string) => unknown[], after: object][] = [
  ['addMultiTagsClient', (id) => [['a', 'Z'], [id]], { tags: ['Z', 'a', 'b'] }],
  ['removeOfferedAddon', (id) => [id, 'old'], bought({ privateAddonsOffered: [] })],
  ['clearUnreadPurchases', (id) => [id], bought({ unreadPurchases: false })],
  [
    'addSessionVoucherToClient',
    (id) => [id, voucher],
    bought({ sessionVouchers: [{ ...voucher, consumedSessions: 0 }, { id: 'voucher' }] }),
  ],
  [
    'updateVoucher',
    (id) => [id, 'voucher', voucher],
    bought({ sessionVouchers: [{ ...voucher, consumedSessions: 2, createdAt: longAgo }] }),
  ],
  [
    'sumOrSubtractSessionVoucherToClient',
    (id) => [id, 'voucher', 5],
    bought({ sessionVouchers: [{ sessions: '5', consumedSessions: 5 }] }),
  ],
  ['removeSessionVoucherToClient', (id) => [id, 'voucher'], bought({ sessionVouchers: [] })],
]

it.each(changes)('%s can be called only by trainers of the client', async (name, args, after) => {
  const [assigned, unassigned] = [await trainee([collaborator]), await trainee([])]
  const before = await read('clients', unassigned)
  const send = ({ connection }: Member, id: string) => connection.call(name, args(id), unique('seedofacall'))
  for (const member of [collaborator, stranger, client]) {
    await expect(send(member, unassigned)).rejects.toHaveProperty('reason')
  }
  expect(await read('clients', unassigned)).toEqual(before)
  await Promise.all([send(owner, unassigned), send(collaborator, assigned)])
  expect(await read('clients', unassigned)).toMatchObject(after)
  expect(await read('clients', assigned)).toMatchObject(after)
})

it.each([
  ['gone', '10', 'ya no existe'],
  ['voucher', '1', 'menos sesiones que las canjeadas'],
])('Changing voucher "%s" to %s sessions is refused', async (voucherId, sessions, reason) => {
  await expect(owner.call('updateVoucher', client.id, voucherId, { ...voucher, sessions }))
    .rejects.toHaveProperty('reason', expect.stringContaining(reason))
})

it('No client is tagged if the trainer has no access to one of them', async () => {
  const unassigned = await trainee([])
  await expect(collaborator.call('addMultiTagsClient', ['x'], [client.id, unassigned])).rejects.toHaveProperty('reason')
  expect(await read('clients', client.id)).toHaveProperty('tags', ['b', 'a'])
})

it('Clients are tagged even if another one of the same call has just been deleted', async () => {
  const present = await trainee([collaborator])
  await collaborator.call('addMultiTagsClient', ['x'], [present, 'deleted'])
  expect(await read('clients', present)).toHaveProperty('tags', expect.arrayContaining(['x']))
  await expect(collaborator.call('addMultiTagsClient', ['x'], ['deleted'])).rejects.toHaveProperty('reason')
})

it('A client can be offered a product of his team, and gets a push notification about it', async () => {
  await givePhone(client, 'phone')
  const own = await owner.call('addAddonProduct', product)
  const foreignProduct = await stranger.call('addAddonProduct', product)
  await expect(collaborator.call('offerPrivateAddonToClient', client.id, foreignProduct._id))
    .rejects.toHaveProperty('reason')
  pushed.length = 0
  expect(await collaborator.call('offerPrivateAddonToClient', client.id, own._id)).toBe(1)
  expect(await read('clients', client.id))
    .toMatchObject(bought({ privateAddonsOffered: [{ addon: 'old' }, { addon: own._id }] }))
  await settled()
  expect(pushed).toMatchObject([[['phone'], { text: 'Nuevo', route: 'viewAddons' }]])
})

it('A session of a voucher is redeemed and taken back only once, and only for a trainer of the team', async () => {
  const personalData = { name: 'EVA', email: 'eva@example.com' }
  const id = await absentClient('Eva', [collaborator], { ...record, personalData })
  const mails = vi.spyOn(server.services.mail, 'send')
  const stored = async () => (await db.clients.get(id))!.subscriptionData.sessionVouchers![0]!
  const session = (professionalId: string) => ({ sessionDate: longAgo, comment: '', professionalId })
  for (const professionalId of [stranger.id, owner.id]) {
    await expect(collaborator.call('redeemSessionVoucherToClient', id, 'voucher', session(professionalId)))
      .rejects.toHaveProperty('reason')
  }
  const redeemed = await Promise.allSettled([
    owner.call('redeemSessionVoucherToClient', id, 'voucher', session(collaborator.id), true),
    owner.call('redeemSessionVoucherToClient', id, 'voucher', session(owner.id)),
    collaborator.call('redeemSessionVoucherToClient', id, 'voucher', session(collaborator.id)),
    collaborator.call('redeemSessionVoucherToClient', id, 'voucher', session(collaborator.id)),
  ])
  expect(redeemed.filter(({ status }) => status === 'rejected')).toHaveLength(1)
  expect((await stored()).redeemDates!.map(({ sessionNumber }) => sessionNumber)).toEqual([3, 4, 5])
  const text = expect.stringMatching(/¡Hola, Eva!.*«Bono».*Sesión \d de 5, 1 de enero de 2026/s) as string
  await expect.poll(() => mails.mock.calls).toMatchObject([[{ to: 'eva@example.com', text }]])

  const takeBack = (trainer: Member, last: number, sessionId?: string) =>
    trainer.call('redeemSessionVoucherToClient', id, 'voucher', last, false, sessionId)
  await Promise.all([owner, collaborator].map((trainer) => takeBack(trainer, 5)))
  await expect(takeBack(owner, 3)).rejects.toHaveProperty('reason', 'Ya se ha canjeado otra sesión de este bono.')
  expect(await stored())
    .toMatchObject({ consumedSessions: 4, redeemDates: [{ sessionNumber: 3 }, { sessionNumber: 4 }] })

  // Redeemed offline as session 4, which had become session 5 by the time the call reached the server.
  const another = () => owner.call('redeemSessionVoucherToClient', id, 'voucher', session(owner.id))
  await another()
  const own = (await stored()).redeemDates!.at(-1)!.id
  await takeBack(owner, 4, own)
  expect(await stored()).toMatchObject({ consumedSessions: 4 })
  // Taking back the same session once more does not remove the other one that has its number now.
  await another()
  await expect(takeBack(collaborator, 5, own)).rejects.toHaveProperty('reason', expect.stringContaining('otra sesión'))
  expect(await stored()).toMatchObject({ consumedSessions: 5 })
})
