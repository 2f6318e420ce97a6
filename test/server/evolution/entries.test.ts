import { expect, it, onTestFinished, vi } from 'vitest'
import { eachGirth } from '@/both/evolution/metrics'
import { daysFromNow } from '@/server/demo/days'
import { longAgo, type Member, refused, testTeam } from '../team'
import { unreliableServer } from '../unreliableServer'

const weight = 'nfdskjnfds83'
const record = {
  evolution: { metrics: [{ id: weight, name: 'Peso corporal', unit: 'kg', current: '70' }] },
}
const { db, owner, collaborator, client, ...team } = await testTeam({ client: record }, unreliableServer)
const { newClient, absentClient, insert, read } = team

const trainee = (trainers: Member[]) => absentClient('Eva', trainers, record)
const stats = { ...eachGirth(''), waist: '80', metrics: {} }

it('A check and a photo set are stored as they were entered', async () => {
  const clientId = await trainee([collaborator])
  const photo = () => insert('Images', { meta: { type: 'bodyPhoto', clientId } })
  const [front, back] = [await photo(), await photo()]
  await owner.call('newBodyStats', clientId, false, stats, longAgo)
  await collaborator.call('newPhotosForClient', clientId, front, null, back, false, longAgo)
  expect(await read('clients', clientId))
    .toMatchObject({ evolution: { checks: [{ waist: '80' }], photos: [{ front, back }] } })
})

it('Checks from a page of the previous version, which lacks a new measurement, are still saved', async () => {
  const clientId = await trainee([])
  await owner.call('newBodyStats', clientId, false, { waist: '80', metrics: {} })
  expect(await read('clients', clientId)).toMatchObject({ evolution: { checks: [{ waist: '80', neck: '' }] } })
})

it('A check without values or a photo set without photos is refused, and its task stays open', async () => {
  const date = daysFromNow(0)
  const [check, photos] = await Promise.all(['bodyStats', 'bodyPhoto'].map((type) =>
    insert('calEvents', { clientId: client.id, type, date, completed: false })))
  const empty = { ...stats, waist: '', metrics: { [weight]: '' } }
  await expect(client.call('newBodyStats', client.id, check, empty)).rejects.toMatchObject(refused('una medida'))
  await expect(client.call('newPhotosForClient', client.id, null, null, null, photos))
    .rejects.toMatchObject(refused('una foto'))
  expect(await db.calEvents.count({ clientId: client.id, completed: true })).toBe(0)
  for (const task of [check!, photos!]) await db.calEvents.remove(task)
})

it('A check in an impossible year is refused, since trainers could not remove it', async () => {
  for (const day of ['9999-12-31T23:59:59-10:00', '0000-01-01T00:00:00+10:00']) {
    await expect(client.call('newBodyStats', client.id, false, stats, day)).rejects.toMatchObject(refused('aceptarlo'))
  }
})

it('A task accepts only results of its own type', async () => {
  const task = await insert('calEvents', { clientId: client.id, type: 'cardio', date: longAgo, completed: false })
  const otherKind = refused('no corresponde a esta tarea')
  await expect(client.call('newBodyStats', client.id, task, stats)).rejects.toMatchObject(otherKind)
  await expect(client.call('newPhotosForClient', client.id, null, null, null, task)).rejects.toMatchObject(otherKind)
  expect(await read('calEvents', task)).toMatchObject({ type: 'cardio', completed: false })
})

it('Nothing is lost when trainers and client change the client\'s record at the same moment', async () => {
  const voucher = { name: 'Bono', sessions: '10', expirationDate: '2026-12-31' }
  const sessionVouchers = [{ ...voucher, id: 'voucher', consumedSessions: 2, createdAt: longAgo }]
  const before = { ...record, tags: ['b', 'a'], subscriptionData: { sessionVouchers } }
  const own = await newClient('Eva', [collaborator], before)
  const day = '2026-02-01T00:00:00.000Z'
  // All calls come in the same millisecond, and checks of one day are distinguished by their milliseconds.
  vi.useFakeTimers({ toFake: ['Date'] })
  await Promise.all([
    ...[owner, collaborator, own].flatMap(({ call }) =>
      Array.from({ length: 5 }, () => call('newBodyStats', own.id, false, stats, day))),
    ...[owner, collaborator].flatMap(({ call, id }) => [
      call('addSessionVoucherToClient', own.id, voucher),
      call('addMultiTagsClient', [id], [own.id]),
    ]),
  ]).finally(() => vi.useRealTimers())
  const stored = await db.clients.get(own.id)
  const dates = stored!.evolution.checks!.map(({ date }) => date)
  expect(new Set(dates).size).toBe(15)
  expect(dates.every((date) => date.startsWith('2026-02-01T00:00:0'))).toBe(true)
  expect(stored!.subscriptionData.sessionVouchers).toHaveLength(3)
  expect(stored!.tags).toHaveLength(4)
  await own.call('removeCheckForClient', own.id, dates[3]!)
  const left = (await db.clients.get(own.id))!.evolution.checks!
  expect(left.map(({ date }) => date)).toEqual(dates.filter((_, index) => index !== 3))
})

it('Removing an entry twice does not remove the corrected one, even if it has the same date', async () => {
  const id = await trainee([])
  const evolution = async () => (await db.clients.get(id))!.evolution
  const picture = await insert('Images', { meta: { type: 'bodyPhoto', clientId: id } })
  // The clock stands still, so that the corrected entry gets the same date as the removed one.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const weigh = () => owner.call('newBodyStats', id, false, stats, longAgo)
  const photograph = () => owner.call('newPhotosForClient', id, picture, undefined, undefined, false, longAgo)

  await weigh()
  const [slip] = (await evolution()).checks!
  const removeSlip = () => owner.call('removeCheckForClient', id, slip!.date, undefined, slip!.id)
  await removeSlip()
  await weigh()
  await removeSlip()

  await photograph()
  const [blurred] = (await evolution()).photos!
  const removeBlurred = () => owner.call('removePhotosForClient', id, blurred!.date, blurred!.id)
  await removeBlurred()
  await photograph()
  await removeBlurred()

  const { checks, photos } = await evolution()
  expect([checks, photos]).toMatchObject([[{ date: slip!.date }], [{ date: blurred!.date }]])
  // Pages of the previous version send only the date.
  await owner.call('removeCheckForClient', id, slip!.date)
  await owner.call('removePhotosForClient', id, blurred!.date)
  expect(await evolution()).toMatchObject({ checks: [], photos: [] })
})

it('A client\'s current weight is that of the newest check, and checks are sorted by day', async () => {
  const id = await trainee([])
  const weigh = (day: string, value: string) =>
    owner.call('newBodyStats', id, false, { ...stats, metrics: { [weight]: value } }, `${day}T00:00:00.000Z`)
  const metric = async () => (await db.clients.get(id))!.evolution.metrics[0]!
  const current = async () => (await metric()).current
  await weigh('2026-03-10', '68')
  // Beside it his trainers read the day on which he weighed that.
  expect((await metric()).updatedAt).toMatch(/^2026-03-10/)
  await weigh('2026-03-01', '72')
  expect(await current()).toBe('68')
  await weigh('2026-03-20', '')
  await weigh('2026-03-12', '67')
  expect(await current()).toBe('67')
  const { checks } = (await db.clients.get(id))!.evolution
  expect(checks!.map(({ date }) => date.slice(8, 10))).toEqual(['20', '12', '10', '01'])

  // The newest of several checks on one day is the one saved last, whatever the milliseconds of the dates.
  await db.clients.update(id, ({ evolution }) => void (evolution.checks![1]!.date = '2026-03-12T00:00:00.999Z'))
  await weigh('2026-03-12', '66')
  expect(await current()).toBe('66')
  const values = (await db.clients.get(id))!.evolution.checks!.map(({ metrics }) => metrics[weight])
  expect(values).toEqual(['', '66', '67', '68', '72'])

  // A check with a wrong year, far in the future, does not block later ones.
  await weigh('2999-03-12', '60')
  await weigh('2026-03-21', '65')
  expect(await current()).toBe('65')
})

it('A weight that was typed by mistake is forgotten when its check is removed', async () => {
  const started = { ...record.evolution.metrics[0]!, data: [{ t: longAgo, y: '70' }] }
  const id = await absentClient('Eva', [], { evolution: { metrics: [started] } })
  for (const [day, value] of [['01', '69'], ['02', '68'], ['03', ''], ['04', '670']] as const) {
    const check = { ...stats, metrics: { [weight]: value } }
    await owner.call('newBodyStats', id, false, check, `2026-03-${day}T00:00:00.000Z`)
  }
  const evolution = async () => (await db.clients.get(id))!.evolution
  for (const [day, current] of [['04', '68'], ['01', '68'], ['02', '70']] as const) {
    const { date } = (await evolution()).checks!.find((check) => check.date.startsWith(`2026-03-${day}`))!
    await owner.call('removeCheckForClient', id, date)
    expect((await evolution()).metrics[0]!.current).toBe(current)
  }
})

it('Checks from before a client joined do not replace the weight that he gave when he joined', async () => {
  // The client joins on the evening of 9 March, by the time of Mexico.
  const started = { ...record.evolution.metrics[0]!, data: [{ t: '2026-03-10T03:00:00.000Z', y: '70' }] }
  const id = await absentClient('Eva', [], { evolution: { metrics: [started] } })
  const evolution = async () => (await db.clients.get(id))!.evolution
  const zone = 'America/Mexico_City'
  for (const [day, value, current] of [['01', '85', '70'], ['09', '71', '71']] as const) {
    const check = { ...stats, metrics: { [weight]: value } }
    await owner.call('newBodyStats', id, false, check, `2026-03-${day}T00:00:00.000Z`, zone)
    expect((await evolution()).metrics[0]!.current).toBe(current)
  }
  await owner.call('removeCheckForClient', id, (await evolution()).checks![0]!.date, zone)
  expect((await evolution()).metrics[0]!.current).toBe('70')
})

it('A check completes its task even if that was just deleted, so that the trainers see it', async () => {
  // Midnight today, as if it was noon now.
  const planned = { clientId: client.id, title: 'Medidas', date: daysFromNow(-0.5), completed: false, removed: false }
  const task = await insert('calEvents', { ...planned, type: 'bodyStats' })
  await insert('calEvents', { ...planned, type: 'workout' })
  await insert('calEvents', { ...planned, type: 'registerActivity', completed: true })
  const foreignTask = await insert('calEvents', { ...planned, clientId: 'other', type: 'bodyStats' })
  const before = await read('clients', client.id)
  await expect(client.call('newBodyStats', client.id, foreignTask, stats)).rejects.toHaveProperty('reason')
  expect(await read('clients', client.id)).toEqual(before)

  await owner.call('removeEventToClient', task)
  await client.call('newBodyStats', client.id, task, stats)
  expect(await read('calEvents', task)).toMatchObject({ completed: true, removed: false, result: { waist: '80' } })
  const { compliance } = (await db.clients.get(client.id))!.subscriptionData
  const lastCalEventCompleted = expect.any(String) as string
  expect(compliance).toMatchObject({ day: 50, week: 100, month: 100, lastCalEventCompleted })
  const feed = await db.recentTasks.find({ clientId: client.id })
  expect(feed).toMatchObject([{ professionalId: owner.id, type: 'bodyStats', text: 'Medidas' }])
})
