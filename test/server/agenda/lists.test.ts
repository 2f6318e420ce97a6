import { expect, it, vi } from 'vitest'
import { Refusal } from '@/both/platform/caller'
import { daysFromNow } from '@/server/demo/days'
import { type Member, refused, testTeam } from '../team'

const notifications = { chat: true, task: true }
const { db, owner, collaborator, insert, newOwner } = await testTeam({ owner: { notifications } })

const record = (title: string, days: number, by: Member, more: object = {}) =>
  ({ title, date: daysFromNow(days), owner: by.id, team: owner.id, removed: false, ...more })
const titles = ({ cache }: Member, collection: 'liveSessions' | 'calEventsProf') =>
  cache.collection(collection).find().map(({ title }) => title).sort()

it('The coming week lists public events, own private ones, and the sessions that the trainer can manage', async () => {
  await insert('calEventsProf', record('Reunión', 7, owner, { visibilityPublic: true }))
  await insert('calEventsProf', record('Médico', 1, owner, { visibilityPublic: false }))
  await insert('calEventsProf', record('Dentista', 1, collaborator, { visibilityPublic: false }))
  await insert('liveSessions', record('Pilates', 7, owner))
  await insert('liveSessions', record('Yoga', 2, collaborator))
  await insert('liveSessions', record('Ayer', -1, collaborator))
  await insert('liveSessions', record('Borrada', 2, collaborator, { removed: true }))
  await Promise.all([owner, collaborator].map((trainer) => trainer.subscribe('nextEventsProf')))

  expect(titles(owner, 'calEventsProf')).toEqual(['Médico', 'Reunión'])
  expect(titles(collaborator, 'calEventsProf')).toEqual(['Dentista', 'Reunión'])
  expect(titles(owner, 'liveSessions')).toEqual(['Pilates', 'Yoga'])
  expect(titles(collaborator, 'liveSessions')).toEqual(['Yoga'])

  const meeting = await db.calEventsProf.findOne({ title: 'Reunión', team: owner.id })
  const edit = () =>
    owner.call('editCalEventProf', meeting!._id, { ...meeting!, details: '', duration: 0, visibilityPublic: false })
  await edit()
  await expect.poll(() => titles(collaborator, 'calEventsProf')).toEqual(['Dentista'])

  await owner.call('deleteCalEventProf', meeting!._id)
  await expect(edit()).rejects.toMatchObject(refused('Este evento ya no existe.'))
})

it('A period excludes its end and needs both dates, and a limit cuts only past sessions, oldest first', async () => {
  const eva = await newOwner('Eva')
  const sessions = [-3, -2, -1, 1, 2, 3].map((days) => record(`Día ${days}`, days, eva, { team: eva.id }))
  for (const session of sessions) await insert('liveSessions', session)
  async function given(subscription: Promise<() => void>): Promise<string[]> {
    const close = await subscription
    const found = titles(eva, 'liveSessions')
    close()
    await expect.poll(() => titles(eva, 'liveSessions')).toEqual([])
    return found
  }

  const [start, end] = [sessions[2]!.date, sessions[4]!.date]
  expect(await given(eva.subscribe('allLiveSessionsByMonth', start, end))).toEqual(['Día -1', 'Día 1'])
  expect(await given(eva.subscribe('allLiveSessionsByMonth', start))).toEqual([])
  expect(await given(eva.subscribe('allLiveSessions', false, 2))).toEqual(['Día -1', 'Día -2'])
  expect(await given(eva.subscribe('allLiveSessions', true, 2))).toEqual(['Día 1', 'Día 2', 'Día 3'])
})

it('A repeated event is stored with all its dates, or not at all', async () => {
  const eva = await newOwner('Eva')
  const entry = { title: 'Reunión', details: '', date: daysFromNow(1), duration: 30, visibilityPublic: true }
  const further = [daysFromNow(8), daysFromNow(15)]
  const stored = async () => (await db.calEventsProf.sorted({ owner: eva.id }, 'date', 10)).map(({ date }) => date)

  let tried = 0
  const insertOne = db.calEventsProf.insert
  const failing = vi.spyOn(Object.getPrototypeOf(db.calEventsProf), 'insert')
  failing.mockImplementation(function (this: unknown, ...given: unknown[]) {
    return ++tried === 3 ? Promise.reject(new Refusal('Sin sitio.')) : Reflect.apply(insertOne, this, given)
  })
  await expect(eva.call('createCalEventProf', entry, further)).rejects.toMatchObject(refused('Sin sitio.'))
  failing.mockRestore()
  expect(await stored()).toEqual([])

  await eva.call('createCalEventProf', entry, further)
  expect(await stored()).toEqual([entry.date, ...further])
})

it('Opening the agenda clears its mark for news, but not that of the chat', async () => {
  await owner.call('markAgendaSeen')
  expect((await db.professionals.get(owner.id))?.notifications).toEqual({ chat: true, task: false })
})
