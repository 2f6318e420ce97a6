import { rmSync } from 'node:fs'
import { startTestServer, testMember } from '../server/support'
import { median, tell } from './figures'

/** The agenda of a studio that has given ten sessions a day for two years. */

const server = await startTestServer({}, { DATABASE_URL: '' })
const trainer = await testMember(server, 'professional', 'Laura')

const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
for (let each = 0; each < 7300; each++) {
  const date = inDays(60 - each / 10)
  await server.services.db.liveSessions.insert({
    title: 'Entrenamiento funcional', details: 'Trae toalla y agua.', duration: 60, sessionType: 'face2face',
    joinURL: '', date, day: date, timeZone: 'UTC', participants: [], public: true, limit: 6, tags: 'public',
    owner: trainer.id, team: trainer.id, removed: false, createdAt: date,
  })
}

const lists = {
  'the next tasks': () => trainer.subscribe('nextEventsProf'),
  'a month': () => trainer.subscribe('allLiveSessionsByMonth', inDays(-20), inDays(22)),
  'the last ten': () => trainer.subscribe('allLiveSessions', false, 10),
}
for (const [name, open] of Object.entries(lists)) {
  const times: number[] = []
  for (let turn = 0; turn < 9; turn++) {
    const began = performance.now()
    const close = await open()
    times.push(performance.now() - began)
    close()
  }
  tell(`${name}, of 7,300 sessions`, median(times), ' ms')
}

trainer.close()
await server.close()
rmSync(server.folder, { recursive: true, force: true })
