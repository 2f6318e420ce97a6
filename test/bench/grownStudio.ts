import { writeFileSync } from 'node:fs'
import { conversationId, newMessage, summaryOf } from '@/both/chat/records'
import { bodyWeightId } from '@/both/evolution/metrics'
import { portionOf, totalsOf, valuesFor } from '@/both/nutrition/planFigures'
import type { CalEvent } from '@/collections/calEvents'
import type { ClientConversation, Message } from '@/collections/chat'
import type { Client, SessionVoucher } from '@/collections/clients'
import type { Documents } from '@/collections/documents'
import type { Guest } from '@/collections/guests'
import { nothingMissed, type Role } from '@/collections/people'
import type { LiveSession } from '@/collections/sessions'
import type { Workout } from '@/collections/workouts'
import { hashPassword } from '@/server/account/passwords'
import { daysFromNow, midnight, timeOf } from '@/server/demo/days'
import { entryDate, measured } from '@/server/demo/evolution/checks'
import { loggedCardio, loggedWorkout } from '@/server/demo/planning/results'
import { simple } from '@/server/demo/training/items'
import { catalogue as foods } from '@/server/nutrition/catalogue'
import { inGroups } from '@/server/platform/groups'
import type { Services } from '@/server/platform/services'
import { hashToken } from '@/server/platform/tokens'
import { catalogue } from '@/server/training/catalogue'
import { memberPassword } from '../server/support'
import { trainedForAYear } from './studio'

/**
 * A busy studio as it is after some years. It has 400 clients now, the first of them since the first day. In ten years,
 * 1,600 others have come and gone, and are archived. Each client has a task a day, two messages a week, a check a
 * fortnight, photos every two months, a form a month, and a plan and a voucher a quarter: together 1.5 million tasks
 * and 400,000 messages. Data that is deleted after a month is there in a new studio too.
 */

export const tenYears = 3650
export const month = 30
const [everybody, active] = [2000, 400]
const [daysAhead, groups] = [14, 50]

export const token = 'the token of every page'
export const trainerId = 'trainer0000'
export const clientOf = (place: number) => `client${String(place).padStart(4, '0')}`
export const accountOf = (person: string) => `${person}account`
/** The ids of the active clients. The first of them has been there all the time. */
export const activeClients = Array.from({ length: active }, (_, place) => clientOf(place))

/** The time of a client in the studio. Days are counted from today. */
interface Stay {
  id: string
  first: number
  last: number
  /** The group with which the client goes to classes. */
  group: number
}

function staysAfter(days: number): Stay[] {
  return Array.from({ length: days > month ? everybody : active }, (_, place) => {
    const client = { id: clientOf(place), group: place % groups }
    if (place < active) {
      return { ...client, first: -Math.max(month, Math.round(days * (1 - place / active) ** 2)), last: daysAhead }
    }
    const length = 100 + ((place * 7919) % 1066)
    const last = -month - ((place * 104_729) % (days - length - month))
    return { ...client, first: last - length, last }
  })
}

// Documents of a day that all clients have in common. `copyForEach` replaces these two placeholders.

const client = '@client'
const group = '@group'

const dayOfWeek = (day: number) => (day + 7000) % 7
const isCheckDay = (day: number) => dayOfWeek(day) === 6 && (day + 7000) % 14 > 6
const isPhotoDay = (day: number) => (day + 5600) % 56 === 6
const photoOf = (id: string, day: number, view: string) => `${id}photo${-day}${view}`
const views = ['front', 'side', 'back'] as const
const photosOf = (id: string, day: number) => ({
  id: photoOf(id, day, ''), date: entryDate(day),
  ...Object.fromEntries(views.map((view) => [view, photoOf(id, day, view)])),
})

const authored = {
  owner: trainerId, team: trainerId, ownerName: 'Laura Gil', public: false, removed: false,
  createdAt: daysFromNow(-month), updatedAt: daysFromNow(-month),
}
const workouts = [0, 1, 2, 3].map((index): Workout => ({
  ...authored, _id: `workout${index}`, name: `Día ${index + 1}`, description: '',
  exercises: catalogue.slice(8 * index, 8 * index + 8).map(({ name }) => simple(name, 4, '10 reps', 60, 'Despacio.')),
}))
export const workout = workouts[0]!

const classOn = (day: number, of: string | number): Omit<LiveSession, 'participants'> => ({
  _id: `class${day + tenYears}of${of}`, title: 'Entrenamiento funcional', details: 'Trae toalla y agua.', duration: 60,
  sessionType: 'face2face', joinURL: '', date: timeOf(-day, '18:00'), day: midnight(day),
  timeZone: 'Europe/Madrid', public: true, limit: 12, tags: 'public', owner: trainerId, team: trainerId, removed: false,
  createdAt: midnight(day - 7),
})

function taskOn(day: number): CalEvent {
  const completed = day < 0 && day % 10 !== 0
  const common = {
    _id: `${client}day${day + tenYears}`, clientId: client, professionalId: accountOf(trainerId), date: midnight(day),
    completed, removed: false, createdAt: midnight(day - 7),
  }
  if (isPhotoDay(day)) {
    const photo = day < 0 ? photosOf(client, day) : undefined
    return { ...common, type: 'bodyPhoto', title: 'Fotos de progreso', completed: day < 0, photo }
  }
  if (isCheckDay(day)) {
    const result = day < 0 ? measured(70, 60, entryDate(day)) : undefined
    return { ...common, type: 'bodyStats', title: 'Métricas personales', completed: day < 0, result }
  }
  switch (dayOfWeek(day)) {
    case 1: case 6: {
      const resultCardio = completed ? loggedCardio(8, 45, -day) : undefined
      return { ...common, type: 'cardio', title: 'Correr', activity: 'Running', cardioText: '8 km', resultCardio }
    }
    case 3:
      return { ...common, type: 'liveSession', title: 'Entrenamiento funcional', payload: classOn(day, group) }
    default: {
      const planned = workouts[(day + 7000) % 4]!
      const workout = completed ? loggedWorkout(planned, -day % 100) : planned
      return { ...common, type: 'workout', title: workout.name, workout }
    }
  }
}

const isSpoken = (day: number) => dayOfWeek(day) === 4 && day % 5 === 0

/** Returns the messages of a day. The trainer asks, and some days later the client answers. */
function saidOn(day: number): Message[] {
  const voiceNote = { type: 'audio', id: `${client}voice${-day}`, duration: '00:20' } as const
  const answer = isSpoken(day) ? voiceNote : 'Bien, aunque la última serie me ha costado.'
  const said = {
    0: newMessage('¿Qué tal la semana? Cuéntame cómo has visto las series.', trainerId, client, timeOf(-day, '18:00')),
    4: newMessage(answer, client, trainerId, timeOf(-day, '19:00')),
  }[dayOfWeek(day)]
  return said ? [{ ...said, _id: `${client}said${-day}`, seen: true }] : []
}

/** Returns the documents that a day has added for each client who was there, by collection. */
function leftBy(day: number): { [K in keyof Documents]?: Documents[K][] } {
  const task = taskOn(day)
  if (day >= 0) return { calEvents: [task] }
  const createdAt = timeOf(-day, '10:00')
  const file = { size: 200_000, isClean: true }
  const whose = { clientId: client, professionalId: trainerId }
  const ofPhoto = { ...whose, type: 'bodyPhoto', team: trainerId, createdAt } as const
  const ofVoice = { from: client, to: trainerId, duration: '00:20', createdAt }
  const { type, title: text } = task
  return {
    calEvents: [task],
    messages: saidOn(day),
    Images: (isPhotoDay(day) ? views : []).map((view) =>
      ({ ...file, _id: photoOf(client, day, view), name: 'foto.jpg', type: 'image/jpeg', meta: ofPhoto })),
    VoiceNotes: isSpoken(day)
      ? [{ ...file, _id: `${client}voice${-day}`, name: 'audio.wav', type: 'audio/wav', meta: ofVoice }]
      : [],
    recentTasks: day > -month
      ? [{ ...whose, _id: `${client}news${-day}`, type, text, date: createdAt }]
      : [],
  }
}

// Documents of a single client.

const meals = ['Desayuno', 'Comida', 'Merienda', 'Cena'].map((mealName, mealId) => ({
  mealId, mealName, mealDescription: 'A la plancha o al horno.',
  foodInTheMeal: foods.slice(5 * mealId, 5 * mealId + 5).map((food) =>
    ({ ...portionOf(food), valuesQuantity: valuesFor(food, '120') })),
}))
const diet = {
  name: 'Día de entrenamiento', description: 'Pesa los alimentos en crudo.', meals, valuesPlan: totalsOf({ meals }),
  valuesTarget: { protein: 120, carbs: 255, fat: 70, fiber: 0, energy: 2130 },
}

/** Returns a voucher with ten used sessions. Only the newest has some left. */
const voucherOf = (day: number, index: number): SessionVoucher => ({
  id: `voucher${index}`, name: 'Bono de sesiones', sessions: index ? '10' : '50', consumedSessions: 10,
  expirationDate: '', visibleToClients: true, createdAt: daysFromNow(day), updatedAt: daysFromNow(day),
  redeemDates: Array.from({ length: 10 }, (_, session) => ({
    id: `voucher${index}session${session}`, sessionNumber: session + 1, sessionDate: entryDate(day + 7 * session),
    comment: 'Técnica de sentadilla', professionalId: trainerId, profName: 'LAURA GIL',
  })),
})

function recordOf({ id, first, last }: Stay, place: number): Client {
  const { personalData, subscriptionData, evolution, ...record } = trainedForAYear(trainerId, place)
  const until = Math.min(last, -1)
  /** The client's days, the latest first. */
  const days = Array.from({ length: until - first + 1 }, (_, back) => until - back)
  const every = (count: number) => days.filter((day) => (day - first) % count === 0)
  const questions = personalData.initialForm!.slice(0, 5)
  return {
    ...record, _id: id, userId: accountOf(id), createdAt: daysFromNow(first),
    personalData: {
      ...personalData, email: `${id}@example.com`,
      forms: every(30).map((day) =>
        ({ name: 'Revisión', id: `form${-day}`, formCompleted: true, formCompletedDate: daysFromNow(day), questions })),
    },
    subscriptionData: {
      ...subscriptionData, sessionVouchers: every(91).map(voucherOf), ...last < 0 && { archived: true, status: 'past' },
    },
    evolution: {
      ...evolution,
      metrics: [{ id: bodyWeightId, name: 'Peso corporal', unit: 'kg', data: [{ t: daysFromNow(first), y: '75' }] }],
      checks: days.filter(isCheckDay).map((day) => measured(70 + (day % 5), 60, entryDate(day))),
      photos: days.filter(isPhotoDay).map((day) => photosOf(id, day)),
    },
    nutrition: { plan: every(91).map((day) => ({ ...diet, _id: `plan${-day}` })) },
  }
}

function conversationOf({ id, last }: Stay, place: number): ClientConversation {
  const pair = { clientId: id, professionalId: trainerId }
  const { seen: _, ...said } = newMessage('¿Qué tal ha ido hoy?', trainerId, id, daysFromNow(Math.min(last, 0) - 1))
  return {
    _id: conversationId(pair), ...pair, ...summaryOf({ ...said, seen: true }), clientName: `MARTA ${place} RUIZ`,
    clientRead: true, professionalName: 'LAURA GIL', professionalRead: true, ...last < 0 && { clientArchived: true },
  }
}

const invitationOf = ({ id, first }: Stay, place: number): Guest => ({
  _id: `guest${id}`, type: 'client', plan: 'invitation', name: `MARTA ${place}`, surname: 'RUIZ',
  email: `${id}@example.com`, professionalId: trainerId, createdAt: daysFromNow(first - 2),
  enrolledAt: daysFromNow(first),
})

const copyForEach = (collection: string) =>
  `INSERT INTO "${collection}" (id, version, doc) SELECT doc ->> '_id', 1, doc FROM (
    SELECT replace(replace(document, '${client}', id), '${group}', "group"::text)::jsonb AS doc
    FROM jsonb_to_recordset($1::jsonb) AS stay (id text, first int, last int, "group" int)
    JOIN jsonb_to_recordset($2::jsonb) AS common (day int, document text) ON day BETWEEN first AND last
    OFFSET 0) AS own`

/** Calls that are remembered for a month: some eight a day for each client, to open, read, write and plan. */
const callsOfMonth = 100_000

/** Fills a new database with the studio as it is after `days` days. */
export async function fillStudio(services: Services, days: number): Promise<void> {
  const { db, database, files } = services
  const stays = staysAfter(days)
  const password = await hashPassword(memberPassword)
  const accountFor = (person: string, role: Role) => {
    const email = `${person}@example.com`
    const logins = [{ hash: hashToken(token), createdAt: daysFromNow(-1) }]
    return {
      _id: accountOf(person), email, emailKey: email, password, logins, createdAt: daysFromNow(-days), roles: [role],
    }
  }
  const clients = stays.map(({ id }) => accountFor(id, 'client'))
  await db.accounts.insertMissing([accountFor(trainerId, 'professional'), ...clients])
  await db.professionals.insert({
    _id: trainerId, userId: accountOf(trainerId), createdAt: daysFromNow(-days),
    personalData: { name: 'LAURA', surname: 'GIL', email: `${trainerId}@example.com`, phone: '600', business: 'Gil' },
    subscriptionData: { compliance: nothingMissed },
    preferences: { notify: { calEvent: true }, chat: { withAll: 'yes' } },
  })
  await db.workouts.insertMissing(workouts)
  await db.conversations.insertMissing(stays.map(conversationOf))
  await db.guests.insertMissing(stays.map(invitationOf))
  for (const some of inGroups(stays.map(recordOf), 40)) {
    await db.clients.insertMissing(some)
    // A long record is only split when it is changed again.
    for (const { _id } of some) await db.clients.update(_id, (record) => void (record.updatedAt = daysFromNow(0)))
  }

  const span = Array.from({ length: days + daysAhead + 1 }, (_, index) => index - days)
  await db.calEventsProf.insertMissing(span.map((day) => ({
    _id: `meeting${day + days}`, title: 'Reunión de equipo', details: 'Altas de la semana y reparto de clientes.',
    duration: 45, date: timeOf(-day, '09:00'), visibilityPublic: true, owner: trainerId, team: trainerId,
    removed: false, createtAt: midnight(day - 7), updatedAt: midnight(day - 7),
  })))
  for (const day of span.filter((each) => dayOfWeek(each) === 3)) {
    const there = stays.filter(({ first, last }) => first <= day && day <= last)
    await db.liveSessions.insertMissing(Array.from({ length: groups }, (_, of) =>
      ({ ...classOn(day, of), participants: there.filter((stay) => stay.group === of).map(({ id }) => id) })))
  }

  // In the order of time, so that the documents of a client are as scattered as in real life. A PostgreSQL server takes
  // several groups at once.
  for (const some of inGroups(inGroups(span, 25), database.shared ? 3 : 1)) {
    await Promise.all(some.flatMap((these) => {
      const left: Record<string, object[]> = {}
      for (const day of these) {
        for (const [collection, documents] of Object.entries(leftBy(day))) {
          const rows = documents.map((document) => ({ day, document: JSON.stringify(document) }))
          left[collection] = [...left[collection] ?? [], ...rows]
        }
      }
      return Object.entries(left).map(([collection, common]) =>
        database.query(copyForEach(collection), [JSON.stringify(stays), JSON.stringify(common)]))
    }))
  }
  await database.query(`INSERT INTO calls SELECT translate(encode(sha256(place::text::bytea), 'base64'), '=', ''), '{}',
    now() - place * interval '${month} days' / ${callsOfMonth} FROM generate_series(1, ${callsOfMonth}) AS place`)
  // Updates that are less than an hour old would run again.
  await database.run(`UPDATE updates SET at = at - interval '1 day'`)
  // Compacts the clients, who were written twice within a minute instead of over ten years.
  await database.run('VACUUM FULL clients')
  await database.run('VACUUM ANALYZE')
  for (const name of ['Images', 'VoiceNotes']) {
    for (const { id } of await database.query(`SELECT id FROM "${name}"`)) writeFileSync(`${files.directory}/${id}`, '')
  }
}
