import { daysFromNow } from '@/server/demo/days'
import { medianOf, tell, timeOf } from './figures'
import { startStudio } from './studio'

/** Measures the agenda of a studio that has given ten sessions a day for two years. */

const { db, trainer, close } = await startStudio()
for (let each = 0; each < 7300; each++) {
  const date = daysFromNow(60 - each / 10)
  await db.liveSessions.insert({
    title: 'Entrenamiento funcional', details: 'Trae toalla y agua.', duration: 60, sessionType: 'face2face',
    joinURL: '', date, day: date, timeZone: 'UTC', participants: [], public: true, limit: 6, tags: 'public',
    owner: trainer.id, team: trainer.id, removed: false, createdAt: date,
  })
}

const lists = {
  'the next tasks': () => trainer.subscribe('nextEventsProf'),
  'a month': () => trainer.subscribe('allLiveSessionsByMonth', daysFromNow(-20), daysFromNow(22)),
  'the last ten': () => trainer.subscribe('allLiveSessions', false, 10),
}
for (const [name, open] of Object.entries(lists)) {
  // Often enough that the first runs, for which code is still compiled, do not affect the median.
  const time = await medianOf(49, () => timeOf(async () => (await open())()))
  tell(`${name}, of 7,300 sessions`, time, ' ms')
}

await close()
