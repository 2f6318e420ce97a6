import { expect, it, onTestFinished, vi } from 'vitest'
import { sessionParts } from '@/both/agenda/parts'
import { not } from '@/both/platform/selector'
import type { LiveSession } from '@/collections/sessions'
import { unique } from '../support'
import { type Member, refused, testTeam } from '../team'
import { unreliableServer } from '../unreliableServer'

const { server, db, owner, collaborator, client, ...team } = await testTeam({}, unreliableServer)
const { newClient, newCollaborator, newOwner, settled } = team
const [ana, bea, eva] = [await newClient('Ana'), await newClient('Bea'), await newClient('Eva')]
const mails = vi.spyOn(server.services.mail, 'send').mockResolvedValue()
/** Forgets all mails so far, also those that are still being sent. */
async function forgetMails(): Promise<void> {
  await settled()
  mails.mockClear()
}

const began = Date.now()
const hour = 3_600_000
const inHours = (hours: number) => new Date(began + hours * hour).toISOString()
/** Returns the day and the time of a session, as if it was noon now, and the session at 18:00. */
const on = (days: number) => ({ day: inHours(24 * days - 12), date: inHours(24 * days + 6) })

const usual = {
  ...on(2), title: 'Pilates', joinURL: 'https://example.com/sala', participants: [] as string[],
  public: true, limit: '' as LiveSession['limit'], tags: 'public' as LiveSession['tags'],
  sessionType: 'online' as LiveSession['sessionType'], source: 'live' as LiveSession['source'],
}
type Form = Partial<typeof usual>

function argumentsOf(form: Form) {
  const { tags, day, title, date, participants, joinURL, limit, ...rest } = { ...usual, ...form }
  const kind = [rest.sessionType, rest.source] as const
  const outline = [title, '', date, 60, 'UTC', participants, joinURL, ...kind, rest.public, limit] as const
  return { head: [tags, day] as const, outline }
}
function create(form: Form = {}, by = owner, repetitions?: ReturnType<typeof on>[]) {
  const { head, outline } = argumentsOf(form)
  return by.call('createMeeting', ...head, ...outline, repetitions)
}
function edit(sessionId: string, form: Form, opened: string[], by = owner) {
  const { head, outline } = argumentsOf(form)
  return by.call('editMeeting', ...head, sessionId, ...outline, { opened, changed: sessionParts.flat(), known: null })
}

const book = (client: Member, sessionId: string) => client.call('addNewParticipantLiveSession', sessionId, client.id)
const cancel = (client: Member, sessionId: string) => client.call('removeParticipantLiveSession', sessionId, client.id)
const copiesOf = (sessionId: string) => db.calEvents.find({ 'payload._id': sessionId, 'removed': not(true) })
const copyOf = async (sessionId: string, { id }: Member) =>
  (await copiesOf(sessionId)).find((each) => each.clientId === id)!

/** Expects these participants, and one event with a true copy of the session for each of them and for nobody else. */
async function expectInStep(sessionId: string, members: Member[]): Promise<void> {
  const session = (await db.liveSessions.get(sessionId))!
  const ids = members.map(({ id }) => id).sort()
  const copies = await copiesOf(sessionId)
  expect([session.participants.toSorted(), copies.map(({ clientId }) => clientId).sort()]).toEqual([ids, ids])
  const { participants: _, ...payload } = session
  for (const copy of copies) {
    expect(copy).toMatchObject({ title: session.title, date: session.day })
    // The copy does not name the other participants.
    expect(copy).toHaveProperty('payload', payload)
  }
}

it('An edit without a list of changes replaces the whole session', async () => {
  const sessionId = await create({ ...on(-2), participants: [ana.id, bea.id] })
  const told = { ...on(-3), title: 'Yoga', public: false, participants: [eva.id, ana.id] }
  const { head, outline } = argumentsOf(told)
  await owner.call('editMeeting', ...head, sessionId, ...outline)
  expect(await db.liveSessions.get(sessionId)).toMatchObject({ ...told, participants: [ana.id, eva.id] })
})

it('A client who was deleted while he was being invited takes no place, and the others are still added', async () => {
  const sessionId = await create({ ...on(-2), participants: ['gone', ana.id] })
  await expectInStep(sessionId, [ana])
  await edit(sessionId, { ...on(-2), participants: [ana.id, 'gone', bea.id] }, [ana.id])
  await expectInStep(sessionId, [ana, bea])
  await expect(create({ participants: ['gone'] })).rejects.toMatchObject(refused('No tienes acceso'))
})

it('Changes by a colleague since the editor was opened are not overwritten without a question', async () => {
  const sessionId = await create()
  const { title, date, joinURL } = usual
  const save = (form: Form, changed: (keyof Form & 'title' | 'date' | 'joinURL')[], known: object | null) => {
    const { head, outline } = argumentsOf(form)
    const args = [...head, sessionId, ...outline, { opened: [], changed, known }]
    return owner.connection.call('editMeeting', args, unique('seedofacall'))
  }
  const begun = { title, details: '', date, joinURL }
  await save({ title: 'Yoga' }, ['title'], begun)
  await save({ joinURL: 'https://example.com/otra' }, ['joinURL'], begun)
  await expect(save({ title: 'Tarde' }, ['title'], begun)).rejects.toMatchObject(refused('otros cambios'))
  expect(await db.liveSessions.get(sessionId)).toMatchObject({ title: 'Yoga', joinURL: 'https://example.com/otra' })
  await save({ title: 'Tarde' }, ['title'], null)
  expect(await db.liveSessions.get(sessionId)).toMatchObject({ title: 'Tarde' })
})

it('An edit saves only the changes, keeps later bookings, and mails each client what is new for him', async () => {
  const [stays, cancels] = [await newClient('Sol'), await newClient('Mar')]
  const opened = [stays.id, cancels.id, ana.id]
  const sessionId = await create({ participants: opened })
  await expect.poll(() => mails.mock.calls.length).toBe(3)
  await forgetMails()
  await book(bea, sessionId)
  await cancel(cancels, sessionId)

  await edit(sessionId, { ...on(3), title: 'Yoga', participants: [stays.id, cancels.id, eva.id] }, opened)
  await expectInStep(sessionId, [stays, bea, eva])
  await expect.poll(() => mails.mock.calls.map(([{ to, subject }]) => `${to} ${subject}`).sort()).toEqual([
    `${eva.email} Tienes una sesión: Yoga`,
    `${ana.email} Sesión cancelada: Pilates`,
    ...[stays, bea].map(({ email }) => `${email} Nueva fecha: Yoga`),
  ].sort())
})

it('An invitation shows the time of the client\'s app, and in person also that of where it was planned', async () => {
  const [unknown, near, far] = [await newClient('Luz'), await newClient('Sol'), await newClient('Paz')]
  // A zone of another name, in which it is the same time as where the session is planned.
  await near.call('registerActivityInApp', near.accountId, 'phone', '1_7', 'Africa/Abidjan')
  await far.call('registerActivityInApp', far.accountId, 'phone', '1_7', 'America/Mexico_City')
  const when = { day: '2099-06-15T00:00:00.000Z', date: '2099-06-15T16:30:00.000Z' }
  const own = '10:30 hora de Ciudad de México'
  const hours = {
    online: ['16:30', '16:30', own],
    face2face: ['16:30', '16:30', `${own} (lunes, 15 de junio, 16:30 GMT+0)`],
  }
  for (const [sessionType, expected] of Object.entries(hours) as [keyof typeof hours, string[]][]) {
    await forgetMails()
    await create({ ...when, sessionType, participants: [unknown.id, near.id, far.id] })
    await expect.poll(() => mails.mock.calls.length).toBe(3)
    const hourFor = ({ email }: Member) =>
      /junio, (.*)/.exec(mails.mock.calls.find(([{ to }]) => to === email)?.[0].text ?? '')?.[1]
    expect([unknown, near, far].map(hourFor)).toEqual(expected)
  }
})

it('Moving or deleting a client\'s event also changes the session, and deletes one that was only for him', async () => {
  const group = await create({ participants: [ana.id, bea.id] })
  const { day, date } = on(5)
  await owner.call('updateEventToClient', { date: day, payload: { date } }, (await copyOf(group, ana))._id)
  expect(await db.liveSessions.get(group)).toMatchObject({ day, date })
  await expectInStep(group, [ana, bea])
  await owner.call('removeEventToClient', (await copyOf(group, ana))._id)
  await expectInStep(group, [bea])

  const single = await create({ participants: [ana.id], public: false })
  await expect(cancel(ana, single)).rejects.toMatchObject(refused('Habla con tu entrenador'))
  await owner.call('removeEventToClient', (await copyOf(single, ana))._id)
  expect(await db.liveSessions.get(group)).toMatchObject({ removed: false })
  expect(await db.liveSessions.get(single)).toMatchObject({ removed: true })
})

it('Participants get a mail and a mark for a new date, a new kind of session and a cancellation', async () => {
  const [stays, leaves] = [await newClient('Sol'), await newClient('Mar')]
  const participants = [stays.id, leaves.id]
  await forgetMails()
  const [sessionId, another] = [await create({ participants }), await create({ participants, title: 'Remo' })]
  await expect.poll(() => mails.mock.calls.length).toBe(4)

  async function expectTold(...told: [Member, subject: string, text?: string][]) {
    await expect.poll(() => mails.mock.calls.length).toBe(told.length)
    for (const [{ id, email }, subject, text = ''] of told) {
      expect(mails.mock.calls.map(([mail]) => mail)).toContainEqual(
        expect.objectContaining({ to: email, subject, text: expect.stringContaining(text) as string }),
      )
      expect((await db.clients.get(id))?.notifications?.task).toBe(true)
    }
  }
  async function forget() {
    await forgetMails()
    for (const client of [stays, leaves]) await client.call('markTasksSeen')
  }

  await forget()
  await edit(sessionId, { title: 'Yoga', participants }, participants)
  await edit(sessionId, { ...on(3), title: 'Yoga', participants: [stays.id] }, participants)
  await expectTold([stays, 'Nueva fecha: Yoga', 'Antes era: '], [leaves, 'Sesión cancelada: Yoga'])

  await forget()
  const there: Form = { ...on(3), title: 'Yoga', participants: [stays.id], sessionType: 'face2face' }
  await edit(sessionId, there, [stays.id])
  await expectTold([stays, 'Ahora presencial: Yoga', 'Antes era: online'])

  await forget()
  const { day, date } = on(5)
  await owner.call('updateEventToClient', { date: day, payload: { date } }, (await copyOf(another, stays))._id)
  await expectTold([stays, 'Nueva fecha: Remo'], [leaves, 'Nueva fecha: Remo'])

  await forget()
  await owner.call('removeEventToClient', (await copyOf(another, leaves))._id)
  await expectTold([leaves, 'Sesión cancelada: Remo'])

  await forget()
  await owner.call('deleteMeeting', another)
  await collaborator.call('deleteMeeting', another)
  await expectTold([stays, 'Sesión cancelada: Remo'])

  await forget()
  const more = [await create({ participants: [stays.id] }), await create({ ...on(-3), participants: [stays.id] })]
  await expectTold([stays, 'Tienes una sesión: Pilates'])
  await forget()
  const events = await Promise.all([sessionId, ...more].map((each) => copyOf(each, stays)))
  await owner.call('removeEventsToClient', events.map(({ _id }) => _id), { keepCompleted: false })
  await expectTold([stays, '2 sesiones canceladas'])
})

it('Results can be logged once a session has begun, and remain if the client or the session is removed', async () => {
  const participants = [ana.id, bea.id]
  const sessionId = await create({ participants })
  const resultCardio = { target: { calories: '300', time: { hours: '1', minutes: '', seconds: '' } }, comments: '' }
  const { _id: eventId } = await copyOf(sessionId, ana)
  const log = () => ana.call('setResults', eventId, resultCardio)
  await expect(log()).rejects.toMatchObject(refused('cuando empiece'))

  await edit(sessionId, { ...on(-1), participants }, participants)
  await log()
  await edit(sessionId, { ...on(-1), title: 'Yoga', participants: [bea.id] }, participants)
  expect(await copyOf(sessionId, ana)).toMatchObject({ completed: true, resultCardio })

  const { _id: unlogged } = await copyOf(sessionId, bea)
  await owner.call('deleteMeeting', sessionId)
  expect(await copiesOf(sessionId)).toMatchObject([{ _id: eventId, completed: true, resultCardio }])
  await log()
  await expect(bea.call('setResults', unlogged, resultCardio)).rejects.toMatchObject(refused('ya no existe'))
  await expect(book(eva, sessionId)).rejects.toMatchObject(refused('ya no existe'))
})

it('If a past session is moved to the future, results keep their day, and rejoin it if it is moved back', async () => {
  const participants = [ana.id, bea.id]
  const { date } = on(-1)
  const sessionId = await create({ date, day: date, participants })
  const { _id: eventId } = await copyOf(sessionId, ana)
  const target = { calories: '300', time: { hours: '1', minutes: '', seconds: '' } }
  await ana.call('setResults', eventId, { target, comments: '' })
  await edit(sessionId, { ...on(3), participants }, participants)
  await expectInStep(sessionId, [ana, bea])
  expect((await copiesOf(sessionId)).map(({ completed }) => completed)).toEqual([false, false])
  const logged = { date, completed: true, resultCardio: { target } }
  expect(await db.calEvents.get(eventId)).toMatchObject(logged)

  // Saved by a trainer who has travelled to a time zone in which midnight is earlier.
  const day = inHours(-18 - 24)
  await edit(sessionId, { date, day, participants }, participants)
  await expectInStep(sessionId, [ana, bea])
  expect(await copyOf(sessionId, ana)).toMatchObject({ _id: eventId, ...logged, date: day })
})

it('Clients get mails about a session that has just begun, but not about one that has ended', async () => {
  const client = await newClient('Vera')
  const participants = [client.id]
  await forgetMails()
  const sessionId = await create({ ...on(0), date: inHours(-0.5), participants })
  await create({ ...on(0), date: inHours(-1.1), participants, title: 'Acabada' })
  await owner.call('deleteMeeting', sessionId)
  await expect.poll(() => mails.mock.calls.map(([{ subject }]) => subject))
    .toEqual(['Tienes una sesión: Pilates', 'Sesión cancelada: Pilates'])
})

it('A recorded class can be logged before its time, and the result remains when the class is deleted', async () => {
  const sessionId = await create({ participants: [ana.id], source: 'session' })
  const target = { calories: '', time: { hours: '1', minutes: '', seconds: '' } }
  await ana.call('setResults', (await copyOf(sessionId, ana))._id, { target, comments: '' })
  await owner.call('deleteMeeting', sessionId)
  expect(await copiesOf(sessionId)).toMatchObject([{ completed: true, resultCardio: { target } }])
})

it('A cancelled session is removed completely, even if a client had logged it too early', async () => {
  const sessionId = await create({ participants: [ana.id] })
  await db.calEvents.update((await copyOf(sessionId, ana))._id, (event) => void (event.completed = true))
  await owner.call('deleteMeeting', sessionId)
  expect(await copiesOf(sessionId)).toEqual([])
})

it('A client can cancel a place until the session begins', async () => {
  const at = (hours: number) => create({ ...on(0), date: inHours(hours), participants: [ana.id] })
  await cancel(ana, await at(0.5))
  await expect(cancel(ana, await at(-0.5))).rejects.toMatchObject(refused('ya ha empezado'))
})

it('If three clients book the last two places at the same moment, one of them is refused', async () => {
  const sessionId = await create({ limit: '2' })
  const clients = [ana, bea, eva]
  const answers = await Promise.allSettled(clients.map((client) => book(client, sessionId)))
  expect(answers.filter(({ status }) => status === 'rejected')).toMatchObject([{ reason: refused('plazas libres') }])
  await expectInStep(sessionId, clients.filter((_, index) => answers[index]?.status === 'fulfilled'))
})

it('A place that was booked offline is refused if the session was moved meanwhile', async () => {
  const sessionId = await create()
  const shown = (await db.liveSessions.get(sessionId))!
  await edit(sessionId, on(3), [])
  const late = () => ana.call('addNewParticipantLiveSession', sessionId, ana.id, shown.day, shown.date)
  await expect(late()).rejects.toMatchObject(refused('ha cambiado de hora'))
  await edit(sessionId, on(2), [])
  await late()
  await expectInStep(sessionId, [ana])
})

it('A client sees exactly the sessions that he can book, and the link to join once he has a place', async () => {
  const trainer = await newOwner('Sara', { bookingPreferences: { bookSince: 'day' } })
  const client = await newClient('Luz', [], { tags: ['Yoga'] }, trainer)
  const tomorrow = (form: Form) => create({ ...on(1), ...form }, trainer)
  const open = [await tomorrow({ limit: 0 }), await tomorrow({ public: false, tags: ['Remo', 'Yoga'] })]
  const invited = await create({ ...on(9), participants: [client.id] }, trainer)
  const closed: [sessionId: string, why: string][] = [
    [await tomorrow({ public: false }), 'no está disponible'],
    [await tomorrow({ public: false, tags: ['Remo'] }), 'no está disponible'],
    [await create(on(2), trainer), 'Todavía no'],
    [await create(on(-1), trainer), 'ya ha empezado'],
  ]
  const sessions = client.cache.collection('liveSessions')
  await client.subscribe('publicFutureLiveSessionsForClient')
  for (const sessionId of [...open, ...closed.map(([id]) => id)]) await client.subscribe('singleLiveSession', sessionId)
  expect(sessions.find().map(({ _id }) => _id).sort()).toEqual([...open, invited].sort())
  expect(sessions.find(({ joinURL }) => !!joinURL)).toEqual([])

  for (const [sessionId, why] of closed) await expect(book(client, sessionId)).rejects.toMatchObject(refused(why))
  // Booking twice takes one place, and cancelling twice gives it up once.
  for (const sessionId of [invited, ...open, ...open]) await book(client, sessionId)
  expect(await copiesOf(open[0]!)).toHaveLength(1)
  expect(sessions.get(open[0])?.joinURL).toBe(usual.joinURL)
  for (const sessionId of [open[0]!, open[0]!]) await cancel(client, sessionId)
  expect(sessions.get(open[0])).not.toHaveProperty('joinURL')

  await db.professionals.update(trainer.id, (stored) => void (stored.bookingPreferences = { bookSince: 'week' }))
  await book(client, await create(on(7), trainer))
  await expect(book(client, await create(on(8), trainer))).rejects.toMatchObject(refused('Todavía no'))

  await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.archived = true))
  await expect(book(client, open[0]!)).rejects.toMatchObject(refused('ha caducado'))
})

it('A client\'s open list gets the sessions that can be booked from midnight on', async () => {
  const trainer = await newOwner('Sol', { bookingPreferences: { bookSince: 'day' } })
  const client = await newClient('Luz', [], {}, trainer)
  const midnight = Math.ceil(began / hour) * hour
  const [day, date] = [24, 42].map((hours) => new Date(midnight + hours * hour).toISOString()) as [string, string]
  const sessionId = await create({ day, date }, trainer)
  vi.useFakeTimers({ toFake: ['Date'], now: midnight - 1 })
  onTestFinished(() => void vi.useRealTimers())
  await client.subscribe('publicFutureLiveSessionsForClient')
  const shown = () => client.cache.collection('liveSessions').get(sessionId)
  expect(shown()).toBeUndefined()
  vi.setSystemTime(midnight + 1)
  await expect.poll(shown).toBeDefined()
})

it('A collaborator can remove his own clients from a session, but not those of a colleague', async () => {
  const opened = [ana.id, client.id]
  const sessionId = await create({ participants: opened })
  await expect(edit(sessionId, { participants: [client.id] }, opened, collaborator))
    .rejects.toMatchObject(refused('No tienes acceso'))
  await edit(sessionId, { participants: [ana.id] }, opened, collaborator)
  await expectInStep(sessionId, [ana])
  await cancel(ana, sessionId)
  await edit(sessionId, { participants: [] }, [ana.id], collaborator)
})

it('Only the owner can give the session of a trainer who has left to another trainer', async () => {
  const [leaving, heir] = [await newCollaborator('Iris'), await newCollaborator('Noa')]
  const sessionId = await create({}, leaving)
  await book(ana, sessionId)
  await owner.call('deleteCollaborator', leaving.id)
  const { head, outline } = argumentsOf({ participants: [ana.id] })
  const edit = { opened: [ana.id], changed: [], known: null, owner: heir.id }
  const give = (by: Member) => by.call('editMeeting', ...head, sessionId, ...outline, edit)
  await expect(give(heir)).rejects.toMatchObject(refused('No tienes permiso'))
  await give(owner)
  await heir.subscribe('allLiveSessions', true, 10)
  expect(heir.cache.collection('liveSessions').get(sessionId)).toMatchObject({ owner: heir.id })
  await expectInStep(sessionId, [ana])
})

it('A client sees how many people take part in a session, but not who they are', async () => {
  const sessionId = await create({ participants: [bea.id, ana.id] })
  const shown = () => ana.cache.collection('liveSessions').get(sessionId)?.participants
  for (const open of [() => ana.subscribe('publicFutureLiveSessionsForClient'), () =>
    ana.subscribe('singleLiveSession', sessionId)]) {
    const close = await open()
    expect(shown()).toEqual(['', ana.id])
    await book(eva, sessionId)
    await expect.poll(shown).toEqual(['', ana.id, ''])
    await cancel(eva, sessionId)
    close()
  }
})

it.each<[Form, string]>([
  [{ joinURL: 'javascript:alert(1)' }, 'http://'],
  [{ public: false, tags: [] }, 'una etiqueta'],
  [{ day: on(4).day }, 'no es de ese día'],
])('A session with %j is refused', async (form, why) => {
  await expect(create(form)).rejects.toMatchObject(refused(why))
})

it('A repeated session is created for each of its dates', async () => {
  const client = await newClient('Paz')
  await create({ participants: [client.id] }, owner, [on(9), on(16)])
  expect(await db.calEvents.sorted({ clientId: client.id }, 'date', 9))
    .toMatchObject([2, 9, 16].map((days) => ({ date: on(days).day, payload: on(days) })))
})
