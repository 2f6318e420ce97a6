import { setTimeout as pause } from 'node:timers/promises'
import { watch } from 'vue'
import { newMessage } from '@/both/chat/records'
import type { Client } from '@/collections/clients'
import { median, medianOf, tell, timeOf } from './figures'
import { startStudio } from './studio'

/** Measures the chat of a studio with 2,000 clients, of whom 500 have it open. */

const { db, trainer, newClient, close } = await startStudio()
const subscriptionData = { professionalId: trainer.id, collaboratorId: [trainer.id], status: 'activeGuest' }

const online = []
while (online.length < 500) online.push(...(await Promise.all([1, 2, 3, 4].map(() => chatting()))))
const [short, long, ...others] = online
const large = await chatting({ personalData: { name: 'Marta', surname: 'Ruiz', notes: 'Notas. '.repeat(8000) } })
const absent = Array.from({ length: 1499 }, (_, index) => ({
  _id: `absent${index}`, userId: `user${index}`, subscriptionData,
  personalData: { name: `Marta ${index}`, surname: 'Ruiz' },
}))
await db.clients.insertMissing(absent as Client[])
await trainer.subscribe('allConversationsClients', 'assigned')
await trainer.subscribe('allClientsIncludingArchivedOnlyPersonalData')

await massMessage('a first mass message to 2000 clients')
await massMessage('a further one')
await oneMessage()
await opening('opening a conversation of 100 messages', short!, 100)
await opening('opening a conversation of 20000 messages', long!, 20_000)

await close()

async function chatting(record = {}) {
  const client = await newClient({ subscriptionData, ...record })
  await client.subscribe('clientProfileByUserIdBasic', client.accountId)
  await client.subscribe('allConversationsClients')
  await client.subscribe('allMessagesOfId', trainer.id, 100)
  return client
}

type Chatting = Awaited<ReturnType<typeof chatting>>

/** Returns the milliseconds from the call until the other page's cache has the message. */
async function delivery(to: Chatting, text: string): Promise<number> {
  const messages = to.cache.collection('messages')
  const arrival = new Promise((resolve) =>
    watch(() => messages.findOne(({ content }) => content === text), resolve, { once: true, flush: 'sync' }))
  const [time] = await Promise.all([timeOf(() => arrival), trainer.call('addMessage', text, to.id, 'clients')])
  return time
}

async function oneMessage(): Promise<void> {
  const times = []
  for (const client of others.slice(0, 300)) times.push(await delivery(client, '¿Qué tal ha ido hoy?'))
  tell('a message to the other page, with 500 online', median(times), ' ms')

  await large.call('readMessage', trainer.id, large.id)
  let bytes = 0
  large.sockets().at(-1)!.on('message', (data: Buffer) => (bytes += data.length))
  await delivery(large, '¿Qué tal ha ido hoy?')
  await pause(100)
  tell('what it sends to a client whose record has 56 kB', bytes, ' bytes')
}

async function massMessage(name: string): Promise<void> {
  const all = await db.clients.find({}, [])
  const waits: number[] = []
  const sending = timeOf(() => trainer.call('addMessageToMultipleClients', 'Mañana cerramos', 'clients', all))
  do {
    waits.push(await timeOf(() => others.at(-1)!.call('addMessage', 'Vale', trainer.id)))
  } while (await Promise.race([sending.then(() => false), pause(100, true)]))
  tell(name, await sending, ' ms')
  tell("  somebody else's message meanwhile", median(waits), ' ms')
  tell('  the slowest of them', Math.max(...waits), ' ms')
}

/** Opens a conversation as the page does: subscribes to the latest messages, and marks them as read. */
async function opening(name: string, client: Chatting, length: number): Promise<void> {
  await db.messages.insertMissing(Array.from({ length }, (_, index) => {
    const [from, to] = index % 2 ? [trainer.id, client.id] : [client.id, trainer.id]
    const at = new Date(Date.UTC(2020, 0, 1, index)).toISOString()
    return { ...newMessage(`Mensaje ${index}`, from, to, at), _id: `${client.id}-${index}`, seen: true }
  }))

  const open = async () => {
    const reading = trainer.call('readMessage', client.id, trainer.id)
    const [leave] = await Promise.all([trainer.subscribe('allMessagesOfId', client.id, 100), reading])
    leave()
  }
  tell(name, await medianOf(31, () => timeOf(open)), ' ms')
}
