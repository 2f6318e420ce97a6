import { expect, it } from 'vitest'
import { longAgo, type Member, testTeam } from '../team'
import { unreliableServer } from '../unreliableServer'

const { db, owner, collaborator, stranger, client, newClient, ...team } = await testTeam({}, unreliableServer)
const { insert, read, givePhone, pushed, settled } = team

const conversations = (clientId: string) => db.conversations.find({ clientId })

it('If client and trainer write at the same moment, they share one conversation, and the phone rings', async () => {
  const own = await newClient('Marta', [collaborator])
  await givePhone(own, 'phone')
  await db.professionals.update(collaborator.id, ({ personalData }) => void (personalData.surname = 'GIL'))
  pushed.length = 0
  await Promise.all([
    collaborator.call('addMessage', '¡Hola!', own.id, 'clients'),
    own.call('addMessage', '¿Qué tal?', collaborator.id),
  ])
  const [conversation, ...more] = await conversations(own.id)
  expect(more).toEqual([])
  expect(conversation).toMatchObject({
    professionalId: collaborator.id,
    clientName: 'Marta Gil',
    professionalName: 'Diego GIL',
    active: true,
  })
  await settled()
  expect(pushed).toEqual([[['phone'], { heading: '💬Diego Gil', text: '¡Hola!', route: 'Chat' }]])

  await db.VoiceNotes.insert({
    _id: 'note', name: 'nota', size: 1, type: 'audio/wav',
    meta: { from: own.id, to: collaborator.id, duration: '00:07', createdAt: '' },
  })
  const note = { type: 'audio', id: 'note', duration: '00:07' } as const
  await own.call('addMessage', note, collaborator.id)
  expect(await conversations(own.id))
    .toMatchObject([{ type: 'audio', lastMessageText: note, clientRead: true, professionalRead: false }])
  expect(await read('professionals', collaborator.id)).toMatchObject({ notifications: { chat: true } })
  await collaborator.call('addMessage', 'Vale', own.id, 'clients', true)
  const [after] = await conversations(own.id)
  expect(after).toMatchObject({ lastMessageText: 'Vale', clientRead: false, professionalRead: true })
  expect(after).not.toHaveProperty('type')
  await settled()
  expect(pushed).toHaveLength(1)
  const messages = await db.messages.find({ 'from._id': own.id })
  expect(messages.map(({ content, type }) => [content, type]))
    .toEqual(expect.arrayContaining([['¿Qué tal?', undefined], ['note', 'audio']]))
})

it('A shared phone rings only for the person who signed in last, even if the sign-out before was lost', async () => {
  const [former, present] = [await newClient('Ana', [collaborator]), await newClient('Eva', [collaborator])]
  for (const { call } of [former, present]) await call('addPlayerId', { playerId: 'shared phone' })
  pushed.length = 0
  for (const { id } of [former, present]) await collaborator.call('addMessage', `Para ${id}`, id, 'clients')
  await settled()
  expect(pushed).toMatchObject([[['shared phone'], { text: `Para ${present.id}` }]])

  // The phone does not ring either when the login on it has expired.
  await db.accounts.update(present.accountId, ({ logins }) => {
    for (const login of logins) Object.assign(login, { createdAt: longAgo, usedAt: longAgo })
  })
  await collaborator.call('addMessage', 'Tarde', present.id, 'clients')
  await settled()
  expect(pushed).toHaveLength(1)
})

it('People can write only to members and clients of their own team', async () => {
  const known = await insert('conversations', { managerId: owner.id, collaboratorId: collaborator.id })
  await owner.call('addMessage', 'Reunión', collaborator.id, 'team')
  await collaborator.call('addMessage', 'Voy', owner.id, 'team')
  expect(await db.conversations.find({ managerId: owner.id })).toMatchObject([
    { _id: known, lastMessageText: 'Voy', collaboratorRead: true, managerRead: false },
  ])
  const refused: [Member, string, ('clients' | 'team')?][] = [
    [stranger, client.id, 'clients'],
    [stranger, collaborator.id, 'team'],
    [collaborator, stranger.id, 'team'],
    [client, stranger.id],
    [owner, client.id],
  ]
  const before = await db.messages.count({})
  for (const [{ call }, partner, tab] of refused) {
    await expect(call('addMessage', 'Hola', partner, tab)).rejects.toHaveProperty('reason')
  }
  expect(await db.messages.count({})).toBe(before)
})

it('Opening a chat with thousands of unread messages marks 500 of them at a time', async () => {
  const own = await newClient('Eva', [collaborator])
  await own.call('addMessage', 'Hola', collaborator.id)
  const first = await db.messages.findOne({ 'from._id': own.id })
  await db.messages.insertMissing(Array.from({ length: 1200 }, (_, place) => ({ ...first!, _id: `${own.id}${place}` })))
  const left: number[] = []
  for (let turn = 0; turn < 3; turn++) {
    await collaborator.call('readMessage', own.id, collaborator.id)
    left.push(await db.messages.count({ 'from._id': own.id, 'seen': false }))
  }
  expect(left).toEqual([701, 201, 0])
  expect(await conversations(own.id)).toMatchObject([{ professionalRead: true }])
})
