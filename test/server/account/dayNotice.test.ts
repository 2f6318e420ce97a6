import { expect, it, onTestFinished } from 'vitest'
import { dayNotice } from '@/server/account/dayNotice'
import { daysFromNow } from '@/server/demo/days'
import { startJobs } from '@/server/platform/jobs'
import { testServer } from '../support'
import { longAgo, testTeam } from '../team'

const wanting = { preferences: { notify: { calEvent: true } } }
const { server, owner, stranger, newClient, insert, givePhone, pushed } = await testTeam({ owner: wanting })

const today = '2026-06-14T22:00:00.000Z'

it('tells each client with something to do today, once, where his trainer wants it', async () => {
  const cases: [name: string, tasks: object[], subscriptionData?: object, team?: typeof owner][] = [
    ['Ana', [{ title: 'Pierna' }, { title: 'Correr', createdAt: today }, { title: 'Hecho', completed: true }]],
    ['Planned in Lima', [{ title: 'Torso', date: '2026-06-15T05:00:00.000Z' }]],
    ['Rests', [{ date: '2026-06-13T22:00:00.000Z' }, { date: '2026-06-15T22:00:00.000Z' }, { removed: true }]],
    ['Archived', [{}], { archived: true }],
    ['Ended', [{}], { status: 'canceled' }],
    ['Not wanted', [{}], {}, stranger],
  ]
  for (const [name, tasks, subscriptionData, team] of cases) {
    const client = await newClient('Eva', [], { subscriptionData }, team)
    await givePhone(client, name)
    const usual = { clientId: client.id, title: 'Tarea', date: today, completed: false, createdAt: longAgo }
    for (const task of tasks) await insert('calEvents', { ...usual, ...task })
  }

  await dayNotice.run(server.services, new Date('2026-06-15T05:30:00.000Z'))
  expect(pushed.map(([phones, { text }]) => `${phones}: ${text}`).sort())
    .toEqual(['Ana: Pierna y Correr', 'Planned in Lima: Torso'])
})

it.runIf(process.env.TEST_DATABASE_URL)('goes out once, though two servers find it due', async () => {
  const second = await testServer()
  onTestFinished(() => second.close())
  second.services.push.send = server.services.push.send
  const client = await newClient('Eva')
  await givePhone(client, 'Once')
  // Whichever day the last 7:30 fell on, he has a task on it.
  for (const days of [-2, -1, 0, 1]) {
    const date = daysFromNow(days)
    await insert('calEvents', { clientId: client.id, title: 'Tarea', date, completed: false, createdAt: longAgo })
  }
  await server.services.database.query(`INSERT INTO jobs VALUES ('dayNotice', $1)`, [longAgo])

  const jobs = { dayNotice: { ...dayNotice, catchUpHours: 25 } }
  const schedulers = await Promise.all([server, second].map(({ services }) => startJobs(services, jobs)))
  await Promise.all(schedulers.map((scheduler) => scheduler.close()))
  expect(pushed.filter(([phones]) => phones.includes('Once'))).toHaveLength(1)
})
