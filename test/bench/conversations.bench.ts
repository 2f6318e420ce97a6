import { newMessage, summaryOf } from '@/both/chat/records'
import type { ClientConversation } from '@/collections/chat'
import { testMember } from '../server/support'
import type { Member } from '../server/team'
import { startBrowser, timeToShow } from './browser'
import { median, tell } from './figures'
import { startStudio, trainedForAYear } from './studio'

/** Checks that the chat opens with 2,000 conversations in at most twice the time that it takes with 20. */

const { server, db, trainer, close } = await startStudio()
const neighbour = await testMember(server, 'professional', 'Olga')
const studios = [
  { owner: neighbour, conversations: 20, visits: [] as Visit[] },
  { owner: trainer, conversations: 2000, visits: [] as Visit[] },
]
for (const { owner, conversations } of studios) await talk(owner.id, conversations)

const browser = await startBrowser(server)
// In turns, so that other work of the machine affects both studios.
for (let turn = 0; turn < 9; turn++) for (const { owner, visits } of studios) visits.push(await visit(owner))

const times = studios.map(({ conversations, visits }) => {
  const shown = median(visits.map((each) => each.shown))
  tell(`the page to the chat, with ${conversations} conversations`, shown, ' ms')
  tell('  of that, work of the page', median(visits.map(({ work }) => work)), ' ms')
  tell('  all that the line brought for it', median(visits.map(({ bytes }) => bytes)) / 1000, ' kB')
  return shown
})
await browser.close()
neighbour.close()
await close()
if (times[1]! > 2 * times[0]!) throw new Error('The chat of a large studio takes more than twice the time')

async function talk(trainerId: string, count: number): Promise<void> {
  const clients = Array.from({ length: count }, (_, index) =>
    ({ ...trainedForAYear(trainerId, index), _id: `${trainerId}${index}`, userId: `${trainerId} ${index}` }))
  await db.clients.insertMissing(clients)
  await db.conversations.insertMissing(clients.map(({ _id, personalData }, index): ClientConversation => {
    const at = new Date(Date.UTC(2026, 0, 1, 0, index)).toISOString()
    const said = 'Ayer hice la última serie con menos peso, porque me molestaba un poco la rodilla. ¿Sigo así?'
    return {
      _id: `${_id} ${trainerId}`, ...summaryOf(newMessage(said, _id, trainerId, at)),
      clientId: _id, clientName: `${personalData.name} Ruiz`, clientRead: true,
      professionalId: trainerId, professionalName: 'Laura Gil', professionalRead: true,
    }
  }))
}

type Visit = Awaited<ReturnType<typeof visit>>

async function visit(member: Member) {
  const page = await browser.newPage('desk', member)
  let bytes = 0
  page.on('websocket', (socket) =>
    socket.on('framereceived', ({ payload }) => (bytes += Buffer.byteLength(payload))))
  const inspector = await page.context().newCDPSession(page)
  await inspector.send('Performance.enable', { timeDomain: 'threadTicks' })
  const shown = await timeToShow(page, '/chat', '.chat-list .list-row')
  const { metrics } = await inspector.send('Performance.getMetrics')
  const work = 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
  // Waits, because what arrives after the first row belongs to the chat too.
  await page.waitForTimeout(1000)
  await page.close()
  return { shown, work, bytes }
}
