import { expect, it, vi } from 'vitest'
import { newMessage } from '@/both/chat/records'
import { longWork } from '@/server/platform/outbox'
import { type Member, refused, testTeam } from '../team'
import { unreliableServer } from '../unreliableServer'

const {
  server, db, owner, collaborator, newOwner, newClient, absentClient, ...team
} = await testTeam({}, unreliableServer)
const { pushed, givePhone, settled } = team

const markOf = async ({ id }: Member) =>
  ((await db.clients.get(id)) ?? (await db.professionals.get(id)))?.notifications?.chat
const conversationWith = (clientId: string, { id }: Member) =>
  db.conversations.findOne({ clientId, professionalId: id })
const shown = ({ cache }: Member) =>
  cache.collection('messages').find().sort((one, other) => one.createdAt.localeCompare(other.createdAt))

it('The trainer\'s list has the conversations with assigned clients and all unread ones, or simply all', async () => {
  const trainer = await newOwner('Sara')
  const [own, other] = [await newClient('Ana', [trainer], {}, trainer), await newClient('Bea', [], {}, trainer)]
  const listed = () =>
    trainer.cache.collection('conversations').find().map(({ lastMessageText }) => lastMessageText).sort()
  await trainer.subscribe('allConversationsClients', 'assigned')

  await trainer.call('addMessage', 'A Ana', own.id, 'clients')
  await trainer.call('addMessage', 'A Bea', other.id, 'clients')
  expect(listed()).toEqual(['A Ana'])

  await other.call('addMessage', 'De Bea', trainer.id)
  await expect.poll(listed).toEqual(['A Ana', 'De Bea'])
  await trainer.call('readMessage', other.id, trainer.id)
  expect(listed()).toEqual(['A Ana'])

  await trainer.subscribe('allConversationsClients', 'all')
  expect(listed()).toEqual(['A Ana', 'De Bea'])
})

it('The mark for unread messages stays until the last conversation is read', async () => {
  const client = await newClient('Ana', [collaborator])
  await owner.call('addMessage', 'Uno', client.id, 'clients')
  await collaborator.call('addMessage', 'Dos', client.id, 'clients')
  await client.call('addMessage', 'Tres', owner.id)

  await client.call('readMessage', owner.id, client.id, 'stale')
  expect(await markOf(client)).toBe(true)
  const seen = await db.messages.find({ seen: true, anyOf: [{ 'to._id': client.id }, { 'from._id': client.id }] })
  expect(seen.map(({ content }) => content)).toEqual(['Uno'])
  await client.call('readMessage', collaborator.id, client.id)
  expect(await markOf(client)).toBe(false)

  await expect(client.call('readMessage', client.id, owner.id)).rejects.toMatchObject(refused('permiso'))
  expect(await markOf(owner)).toBe(true)

  await owner.call('addMessage', 'Reunión', collaborator.id, 'team')
  await collaborator.call('readMessage', owner.id, collaborator.id)
  expect(await markOf(collaborator)).toBe(false)
  await collaborator.call('markUnreadMessage', collaborator.id, owner.id)
  expect(await markOf(collaborator)).toBe(true)
  expect(await db.conversations.findOne({ collaboratorId: collaborator.id }))
    .toMatchObject({ collaboratorRead: false, managerRead: true })
})

it('The mark for unread messages is cleared when the client who wrote the only one is deleted', async () => {
  const trainer = await newOwner('Sara')
  const client = await newClient('Ana', [trainer], {}, trainer)
  await client.call('addMessage', 'Me doy de baja', trainer.id)
  await trainer.call('archiveClient', client.id)
  expect(await markOf(trainer)).toBe(true)
  await trainer.call('deleteClient', client.id)
  expect(await markOf(trainer)).toBe(false)
})

it('A message that was not read yet can be taken back, and leaves no trace', async () => {
  const client = await newClient('Ana', [collaborator])
  await client.subscribe('allMessagesOfId', collaborator.id, 100)
  await collaborator.call('addMessage', 'Leído', client.id, 'clients')
  await client.call('readMessage', collaborator.id, client.id)
  await collaborator.call('addMessage', 'Errata', client.id, 'clients')
  await expect.poll(() => shown(client)).toHaveLength(2)
  const [read = '', mistake = ''] = shown(client).map(({ _id }) => _id)

  await expect(collaborator.call('removeMessage', read)).rejects.toMatchObject(refused('ya ha sido leído'))
  await expect(owner.call('removeMessage', mistake)).rejects.toMatchObject(refused('tus propios mensajes'))
  await collaborator.call('removeMessage', mistake)

  await expect.poll(() => shown(client)).toMatchObject([{ content: 'Leído' }])
  expect(await conversationWith(client.id, collaborator)).toMatchObject({ lastMessageText: 'Leído', clientRead: true })
  expect(await markOf(client)).toBe(false)
})

it('Messages keep the order in which they were sent, even after one that is dated in the future', async () => {
  const client = await newClient('Ana')
  await owner.call('addMessage', 'Antiguo', client.id, 'clients')
  const ahead = new Date(Date.now() + 60_000).toISOString()
  await db.messages.insert(newMessage('Adelantado', owner.id, client.id, ahead))
  await db.conversations.updateAll({ clientId: client.id }, (stored) => void (stored.lastMessageDate = ahead))

  const texts = Array.from({ length: 12 }, (_, index) => `Mensaje ${index}`)
  await Promise.all(texts.map((text) => client.call('addMessage', text, owner.id)))

  await client.subscribe('allMessagesOfId', owner.id, 13)
  expect(shown(client).map(({ content }) => content)).toEqual(['Adelantado', ...texts])
})

it('A message is refused if it is empty, too long, or between people who have never had any contact', async () => {
  const client = await newClient('Ana', [collaborator])
  await expect(client.call('addMessage', '', owner.id)).rejects.toMatchObject(refused('No has escrito nada'))
  await expect(client.call('addMessage', 'a'.repeat(200_000), owner.id))
    .rejects.toMatchObject(refused('demasiado largo'))
  expect(await conversationWith(client.id, owner)).toBeUndefined()

  const unassigned = await newClient('Bea')
  await expect(unassigned.call('addMessage', 'Hola', collaborator.id))
    .rejects.toMatchObject(refused('No puedes escribir'))

  await collaborator.call('addMessage', 'Hola', client.id, 'clients')
  await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.collaboratorId = []))
  await client.call('addMessage', 'Gracias por todo', collaborator.id)
  expect(await conversationWith(client.id, collaborator)).toMatchObject({ lastMessageText: 'Gracias por todo' })
  await collaborator.call('addMessage', 'A ti', client.id, 'clients')
  expect(await conversationWith(client.id, collaborator)).toMatchObject({ lastMessageText: 'A ti' })
  const spoken = { name: 'nota.wav', type: 'audio/wav', size: 1000 }
  for (const [one, other] of [[client, collaborator], [collaborator, client]] as const) {
    await expect(one.call('uploadVoiceNote', spoken, { to: other.id, duration: '00:02' })).resolves.toBeTypeOf('string')
  }
  await expect(collaborator.call('addMessage', 'Hola', unassigned.id, 'clients'))
    .rejects.toMatchObject(refused('No puedes escribir'))
})

it('A message to many clients reaches each once, in his own conversation, or nobody if one is refused', async () => {
  const trainer = await newOwner('Sara')
  const online = await newClient('Ana', [trainer], {}, trainer)
  const absent = await Promise.all(Array.from({ length: 90 }, () => absentClient('Bea', [], {}, trainer)))
  const archived = await absentClient('Eva', [trainer], { subscriptionData: { archived: true } }, trainer)
  const send = (ids: string[]) =>
    trainer.call('addMessageToMultipleClients', ' Cerramos ', 'clients', ids.map((_id) => ({ _id })))
  const sent = () => db.messages.count({ 'from._id': trainer.id })

  await online.call('addMessage', 'Hola', trainer.id)
  await online.subscribe('allMessagesOfId', trainer.id, 100)
  await online.subscribe('allConversationsClients')
  await givePhone(online, 'phone')
  await settled()
  pushed.length = 0

  await expect(send([])).rejects.toMatchObject(refused('ningún cliente'))
  await expect(send([online.id, archived])).rejects.toMatchObject(refused('No puedes escribir'))
  expect(await sent()).toBe(0)

  await send([online.id, ...absent, online.id])
  expect(await sent()).toBe(91)
  expect(await db.conversations.count({ professionalId: trainer.id, clientRead: false })).toBe(91)
  expect(await markOf(online)).toBe(true)
  await expect.poll(() => shown(online)).toMatchObject([{ content: 'Hola' }, { content: ' Cerramos ', seen: false }])
  // A message to many leaves unread what the trainer had not read.
  expect(online.cache.collection('conversations').find())
    .toMatchObject([{ lastMessageText: ' Cerramos ', professionalRead: false }])
  await settled()
  expect(pushed).toEqual([])

  await db.professionals.update(trainer.id, (stored) => void (stored.preferences = { chat: { withAll: 'no' } }))
  await expect(send(absent)).rejects.toMatchObject(refused('No puedes escribir'))
})

it.runIf(process.env.TEST_DATABASE_URL)('A message to many is dated after one that is sent meanwhile', async () => {
  const client = await newClient('Ana')
  await client.call('addMessage', 'Hola', owner.id)
  // As from another server, whose clock is ahead.
  const ahead = new Date(Date.now() + 60_000).toISOString()
  let begin = () => {}
  // Begins in a timer, and so counts as somebody else's work: that of the call or its caller would have to wait.
  const written = new Promise<void>((resolve) => (begin = () => void setTimeout(resolve))).then(() =>
    db.conversations.updateAll({ clientId: client.id }, (stored) => void (stored.lastMessageDate = ahead)))
  const collection = Object.getPrototypeOf(db.conversations) as typeof db.conversations
  const { insertMissing } = collection
  const storing = vi.spyOn(collection, 'insertMissing').mockImplementation(async function (this: unknown, documents) {
    begin()
    await written
    return insertMissing.call(this, documents)
  })
  await owner.call('addMessageToMultipleClients', 'Cerramos', 'clients', [{ _id: client.id }])
  storing.mockRestore()
  const sent = await db.messages.findOne({ 'from._id': owner.id, 'to._id': client.id })
  expect(Date.parse(sent!.createdAt)).toBeGreaterThan(Date.parse(ahead))
})

it('A message to many clients reads long records in small groups, so that nobody else has to wait', async () => {
  const trainer = await newOwner('Sara')
  const full = { evolution: { height: '170', metrics: [], goalText: 'long '.repeat(200_000) } }
  const clients = await Promise.all(Array.from({ length: 20 }, () => absentClient('Bea', [], full, trainer)))
  const { database } = server.services
  const { query: ask } = database
  const lengths: number[] = []
  const reading = vi.spyOn(database, 'query').mockImplementation(async (sql, values) => {
    const rows = await ask(sql, values)
    lengths.push(JSON.stringify(rows).length)
    return rows as never
  })
  await trainer.call('addMessageToMultipleClients', 'Cerramos', 'clients', clients.map((_id) => ({ _id })))
  reading.mockRestore()
  // Ten of these records, which have a million characters each.
  expect(Math.max(...lengths)).toBeLessThan(11e6)
  expect(await db.messages.count({ 'from._id': trainer.id })).toBe(20)
})

it('A message to many clients that was interrupted is completed later, and nobody gets it twice', async () => {
  const trainer = await newOwner('Sara')
  const clients = await Promise.all(Array.from({ length: 50 }, () => absentClient('Bea', [], {}, trainer)))
  const receivers = async () => (await db.messages.find({ 'from._id': trainer.id })).map(({ to }) => to._id).sort()
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Rolls back the first forty messages at the end of their transaction.
  const storing = vi.spyOn(Object.getPrototypeOf(db.deliveries), 'remove').mockRejectedValueOnce(new Error('Apagón'))
  await trainer.call('addMessageToMultipleClients', 'Cerramos', 'clients', clients.map((_id) => ({ _id })))
  for (const spy of [logged, storing]) spy.mockRestore()
  expect(await receivers()).toHaveLength(10)

  await Promise.all([1, 2].map(() => longWork.jobs.finishDeliveries.run(server.services, new Date())))
  expect(await receivers()).toEqual(clients.toSorted())
})
