import { expect, it, onTestFinished } from 'vitest'
import { noFreePlaces } from '@/both/agenda/booking'
import { not } from '@/both/platform/selector'
import { memberPassword, testPage, testServer } from '../support'
import { testTeam } from '../team'

const { db, owner, client: ana, newClient } = await testTeam()

// The embedded database can be used by one process only.
it.runIf(process.env.TEST_DATABASE_URL)('Two clients on two servers cannot both book the last place', async () => {
  const bea = await newClient('Bea')
  const second = await testServer()
  const beaThere = testPage(second)
  onTestFinished(async () => {
    beaThere.close()
    await second.close()
  })
  await beaThere.signIn(bea.email, memberPassword)
  const date = new Date(Date.now() + 3_600_000).toISOString()

  // Repeated, since a single race may go well by luck.
  for (let race = 0; race < 10; race++) {
    const sessionId = await owner.call(
      'createMeeting', 'public', date, 'Pilates', '', date, 60, 'UTC', [], '', 'face2face', 'live', true, 1,
    )
    const outcomes = await Promise.allSettled([
      ana.call('addNewParticipantLiveSession', sessionId, ana.id),
      beaThere.call('addNewParticipantLiveSession', sessionId, bea.id),
    ])
    const winner = outcomes[0].status === 'fulfilled' ? ana.id : bea.id
    expect(outcomes.filter(({ status }) => status === 'rejected')).toMatchObject([{ reason: { reason: noFreePlaces } }])
    expect((await db.liveSessions.get(sessionId))?.participants).toEqual([winner])
    const places = await db.calEvents.find({ 'payload._id': sessionId, 'removed': not(true) })
    expect(places).toMatchObject([{ clientId: winner }])
  }
})
