import { expect, it, onTestFinished } from 'vitest'
import { dayNotice } from '@/server/account/dayNotice'
import { daysFromNow } from '@/server/demo/days'
import { startJobs } from '@/server/platform/jobs'
import { testServer } from '../support'
import { longAgo, type Member, testTeam } from '../team'

const wanting = { preferences: { notify: { calEvent: true } } }
const { server, owner, stranger, newClient, insert, givePhone, pushed } = await testTeam({ owner: wanting })

const livesIn = ({ accountId }: Member, timeZone: string) =>
  server.services.db.accounts.update(accountId, (account) => {
    account.lastActivity = { at: longAgo, userAgent: 'phone', appVersion: '1_7', timeZone }
  })

const today = '2026-06-14T22:00:00.000Z'

/** A live session at 00:30 in Madrid, which in Lima is the afternoon of the day before. */
const session = (title: string, day: string) => ({
  type: 'liveSession', title, date: `${day}T22:00:00.000Z`, payload: { date: `${day}T22:30:00.000Z` }, createdAt: today,
})

it('Clients with tasks for today get one push notification in the morning, if their trainer wants that', async () => {
  const cases: [name: string, tasks: object[], subscriptionData?: object, team?: typeof owner][] = [
    ['Ana', [{ title: 'Pierna' }, { title: 'Correr', createdAt: today }, { title: 'Hecho', completed: true }]],
    ['Planned in Lima', [{ title: 'Torso', date: '2026-06-15T05:00:00.000Z' }]],
    ['Lives in Lima', [{ title: 'Core' }, session('Yoga', '2026-06-15'), session('Ayer', '2026-06-14')]],
    ['Rests', [{ date: '2026-06-13T22:00:00.000Z' }, { date: '2026-06-15T22:00:00.000Z' }, { removed: true }]],
    ['Archived', [{}], { archived: true }],
    ['Ended', [{}], { status: 'canceled' }],
    ['Not wanted', [{}], {}, stranger],
  ]
  for (const [name, tasks, subscriptionData, team] of cases) {
    const client = await newClient('Eva', [], { subscriptionData }, team)
    await givePhone(client, name)
    if (name === 'Lives in Lima') await livesIn(client, 'America/Lima')
    const usual = { clientId: client.id, title: 'Tarea', date: today, completed: false, createdAt: longAgo }
    for (const task of tasks) await insert('calEvents', { ...usual, ...task })
  }

  const toldBetween = async (since: string, due: string) => {
    pushed.length = 0
    await dayNotice.run(server.services, new Date(`2026-06-15T${due}Z`), new Date(`2026-06-15T${since}Z`))
    return pushed.map(([phones, { text }]) => `${phones}: ${text}`).sort()
  }
  expect(await toldBetween('05:00', '05:30')).toEqual(['Ana: Pierna y Correr', 'Planned in Lima: Torso'])
  expect(pushed.map(([, { hours }]) => hours)).toEqual([13, 13])
  expect(await toldBetween('05:30', '08:30')).toEqual([])
  // As after an hour in which no server was running.
  expect(await toldBetween('12:00', '13:00')).toEqual(['Lives in Lima: Core y Yoga'])
})

it.runIf(process.env.TEST_DATABASE_URL)('The notification of the day is sent once, even by two servers', async () => {
  const second = await testServer()
  onTestFinished(() => second.close())
  second.services.push.send = server.services.push.send
  const client = await newClient('Eva')
  await givePhone(client, 'Once')
  // Moves the client to a time zone in which it is now between 12:00 and 13:00.
  const hour = new Date().getUTCHours() - 12
  await livesIn(client, `Etc/GMT${hour < 0 ? hour : `+${hour}`}`)
  const date = daysFromNow(-0.5)
  await insert('calEvents', { clientId: client.id, title: 'Tarea', date, completed: false, createdAt: longAgo })
  await server.services.database.query(`INSERT INTO jobs VALUES ('dayNotice', $1)`, [longAgo])

  const jobs = { dayNotice: { ...dayNotice, catchUpHours: 6 } }
  const schedulers = await Promise.all([server, second].map(({ services }) => startJobs(services, jobs)))
  await Promise.all(schedulers.map((scheduler) => scheduler.close()))
  expect(pushed.filter(([phones]) => phones.includes('Once'))).toHaveLength(1)
})
