import { isDeepStrictEqual } from 'node:util'
import { isBookable, isFull, sessionGone } from '@/both/agenda/booking'
import { isRecorded, isToCome } from '@/both/agenda/held'
import { Refusal } from '@/both/platform/caller'
import { not, oneOf } from '@/both/platform/selector'
import { expectWebLink } from '@/both/rules'
import type { Client } from '@/collections/clients'
import type { LiveSession, SessionCopy } from '@/collections/sessions'
import { type Instant, now } from '@/collections/types'
import { newId } from '@/server/platform/database/store'
import type { Context, MemberContext } from '@/server/platform/declare'
import { inGroups } from '@/server/platform/groups'
import { owed } from '@/server/platform/owed'
import type { TransactionContext } from '@/server/platform/transaction'

/**
 * A live session and the events that copy it into the calendars of its participants. Both are written here alone, so
 * that they cannot drift apart. Whoever calls this recalculates the compliance of the clients whom it concerns.
 */

export type SessionForm = Omit<LiveSession, '_id' | 'owner' | 'team' | 'removed' | 'createdAt'>

/** Somebody of the team, or what is done for him later. */
type TeamContext = TransactionContext & { caller: Pick<MemberContext['caller'], 'teamId'> }

const hour = 3_600_000

/** Whether `day` can be the midnight before `start`, also on the day that has 25 hours. */
const isDayOf = (day: Instant, start: Instant): boolean =>
  day <= start && Date.parse(start) - Date.parse(day) < 25 * hour

export function checkSession({ title, joinURL, tags, day, date }: SessionForm): void {
  if (!title.trim()) throw new Refusal('La sesión necesita un título.')
  expectWebLink(joinURL)
  if (!tags.length) throw new Refusal('Elige al menos una etiqueta.')
  if (!isDayOf(day, date)) throw new Refusal('La hora de la sesión no es de ese día.')
}

function copyOf(session: LiveSession): SessionCopy {
  const { participants: _, ...copy } = session
  return copy
}

/** Many events are stored at once where there are many sessions: everybody else waits for so many at most. */
const copiesAtOnce = 200
const mostCopies = 200 * 1024 * 1024

export async function addSessions(context: Context<'trainer'>, forms: SessionForm[]): Promise<LiveSession[]> {
  const { db, caller } = context
  forms.forEach(checkSession)
  const own = { owner: caller.trainerId, team: caller.teamId, removed: false, createdAt: now() }
  const sessions = forms.map((form) => ({ _id: newId(), ...form, ...own }))
  const most = Math.max(1, ...sessions.map(({ participants }) => participants.length))
  if (JSON.stringify(sessions).length * most > mostCopies) {
    throw new Refusal('Son demasiadas sesiones para tantos participantes. Planifícalas en varias veces.')
  }
  await db.liveSessions.insertMissing(sessions)
  const ids = sessions.map(({ _id }) => _id)
  const groups = inGroups([...new Set(sessions.flatMap(({ participants }) => participants))], copiesAtOnce)
  await giveCopies(context, inGroups(ids, Math.ceil(copiesAtOnce / most)).flatMap((sessionIds) =>
    groups.map((clientIds) => ({ sessionIds, clientIds }))))
  return sessions
}

interface Copies {
  sessionIds: string[]
  /** Earlier versions have stored parts for all who take part. */
  clientIds?: string[]
}

/** Those who have joined or left in the meantime have their events right already. */
const giveCopies = owed('copiesOfSessions', async (context, { sessionIds, clientIds }: Copies) => {
  const { db, lock } = context
  const chosen = clientIds && new Set(clientIds)
  for (const sessionId of sessionIds) {
    await lock(`session ${sessionId}`)
    const session = await db.liveSessions.findOne({ _id: sessionId, removed: not(true) })
    if (!session) continue
    const taking = session.participants.filter((each) => !chosen || chosen.has(each))
    const held = { 'payload._id': sessionId, 'removed': not(true), 'clientId': oneOf(taking) }
    const holders = new Set((await db.calEvents.find(held, ['clientId'])).map(({ clientId }) => clientId))
    await addCopies(context, session, taking.filter((each) => !holders.has(each)), session.day)
  }
})

export interface Changed {
  before: LiveSession
  after: LiveSession
}

/** Those who have joined the session, or left it. */
function movedBetween(before: LiveSession, after: LiveSession): string[] {
  const leaving = new Set(before.participants)
  const joining = after.participants.filter((clientId) => !leaving.delete(clientId))
  return [...joining, ...leaving]
}

/**
 * Changes a session of the caller's team; `change` may throw a refusal. Who joins it gets his event on `ownDay`, if
 * that is given: he may live in another time zone.
 */
export async function changeSession(
  context: TeamContext,
  sessionId: string,
  change: (session: LiveSession) => void,
  ownDay?: Instant,
): Promise<Changed> {
  const { db, caller, lock } = context
  await lock(`session ${sessionId}`)
  const before = await db.liveSessions.findOne({ _id: sessionId, team: caller.teamId, removed: not(true) })
  const after = before && (await db.liveSessions.update(sessionId, change))
  if (!before || !after) throw new Refusal(sessionGone, 'sessionGone')

  // Where only places were taken or given up, all who keep theirs have their events right already.
  const hasSameContent = isDeepStrictEqual(copyOf(before), copyOf(after))
  const concerned = hasSameContent
    ? movedBetween(before, after)
    : [...await holdersOf(db, sessionId), ...after.participants]
  const hadBegun = before.date <= now()
  const revision = {
    sessionId, hadBegun, earlierStart: hadBegun && after.date > now() ? before.date : undefined,
    hasOtherDay: before.day !== after.day, ownDay,
  }
  const groups = inGroups([...new Set(concerned)], copiesAtOnce)
  await reviseCopies(context, groups.map((clientIds) => ({ ...revision, clientIds })))
  return { before, after }
}

/**
 * What was logged of a session stays with the day on which it was done, as a session of its own. Its start tells the
 * day: midnight is another one for a trainer who travels.
 */
const heldAt = (sessionId: string, start: Instant) => `${sessionId}-${start.slice(0, 10)}`

/** A session that was moved ahead by mistake, and is back on its day, has its results again. Tells whose. */
async function takeResultsBack(
  { db }: Pick<TransactionContext, 'db'>, { _id, date }: LiveSession, clientIds: string[],
): Promise<Set<string>> {
  const whose = new Set<string>()
  const logged = { 'payload._id': heldAt(_id, date), 'removed': not(true), 'clientId': oneOf(clientIds) }
  await db.calEvents.updateAll(logged, (event) => {
    if (event.type !== 'liveSession') return
    event.payload._id = _id
    whose.add(event.clientId)
  })
  return whose
}

/** Also those who gave up their place after they had logged something. */
const holdersOf = async (db: TransactionContext['db'], sessionId: string): Promise<string[]> =>
  (await db.calEvents.find({ 'payload._id': sessionId, 'removed': not(true) }, ['clientId']))
    .map(({ clientId }) => clientId)

interface Revision {
  sessionId: string
  clientIds: string[]
  /** Whether the session had begun when it was changed. */
  hadBegun: boolean
  /** Where it is to begin once more: when it was held before. */
  earlierStart?: Instant
  hasOtherDay: boolean
  ownDay?: Instant
}

/** Gives these clients their events as the session is now. */
const reviseCopies = owed('revisedCopiesOfSessions', async (context, revision: Revision) => {
  const { sessionId, clientIds, hadBegun, earlierStart, hasOtherDay, ownDay } = revision
  const { db, lock } = context
  await lock(`session ${sessionId}`)
  const session = await db.liveSessions.get(sessionId)
  if (!session) return
  const { title, day, date } = session
  const payload = copyOf(session)
  const taking = new Set(session.removed ? [] : session.participants)
  const holders = new Set<string>()
  const staying = clientIds.filter((each) => taking.has(each))
  const isBack = !hadBegun && date <= now()
  const resumed = isBack ? await takeResultsBack(context, session, staying) : undefined
  const held = { 'payload._id': sessionId, 'removed': not(true), 'clientId': oneOf(clientIds) }
  await db.calEvents.updateAll(held, (event) => {
    if (earlierStart && event.completed && event.type === 'liveSession') {
      return void (event.payload._id = heldAt(sessionId, earlierStart))
    }
    if (!event.completed && resumed?.has(event.clientId)) return void (event.removed = true)
    holders.add(event.clientId)
    // What somebody has logged of a session is theirs: it outlives their place, and the session if it took place.
    const isDone = event.completed && (hadBegun || (event.type === 'liveSession' && isRecorded(event.payload)))
    if (!taking.has(event.clientId)) event.removed ||= !isDone
    else Object.assign(event, { title, payload }, hasOtherDay && { date: day })
    event.updatedAt = now()
  })
  const lacking = staying.filter((each) => !holders.has(each))
  await addCopies(context, session, lacking, ownDay && isDayOf(ownDay, date) ? ownDay : day)
})

const addCopies = ({ db }: Pick<TransactionContext, 'db'>, session: LiveSession, clientIds: string[], date: Instant) =>
  db.calEvents.insertMissing(clientIds.map((clientId) => ({
    _id: newId(), clientId, type: 'liveSession', title: session.title, date, payload: copyOf(session),
    completed: false, removed: false, createdAt: now(),
  })))

export function leave(session: LiveSession, clientId: string): void {
  session.participants = session.participants.filter((each) => each !== clientId)
}

/** The client gives up his place; a session that was for him alone goes with him. */
export async function takeOut(context: TeamContext, sessionId: string, clientId: string): Promise<void> {
  if (!(await context.db.liveSessions.count({ _id: sessionId, removed: not(true) }))) return
  await changeSession(context, sessionId, (session) => {
    if (!session.participants.includes(clientId)) return
    leave(session, clientId)
    session.removed = !session.participants.length && !isBookable(session)
  })
}

interface Places {
  clientId: string
  teamId: string
  sessionIds: string[]
}

/** Whoever is archived or deleted gives up his places there; whoever is back has those again that are still free. */
const movePlaces = owed('places of clients', async (given, { clientId, teamId, sessionIds }: Places) => {
  const context = { ...given, caller: { teamId } }
  const { db } = context
  // He may have come or gone since this was asked for, and does neither again until these places are moved.
  const client = await db.clients.update(clientId, ({ subscriptionData }) => {
    if (!subscriptionData.archived) return
    // Also those that he was still to get back.
    subscriptionData.lostPlaces = [...new Set([...subscriptionData.lostPlaces ?? [], ...sessionIds])]
  })
  const isBack = !!client && !client.subscriptionData.archived
  for (const { _id } of await db.liveSessions.find({ _id: oneOf(sessionIds), removed: not(true) }, [])) {
    if (!isBack) await takeOut(context, _id, clientId)
    else await changeSession(context, _id, (session) => {
      // By now it may be for those alone whom a trainer has chosen.
      const isFree = isBookable(session) && !isFull(session)
      if (isFree && !session.participants.includes(clientId)) session.participants.push(clientId)
    })
  }
})

/** Others have their turn after so many sessions. */
const placesAtOnce = 10

export const settlePlaces = (
  context: TransactionContext, { _id: clientId, subscriptionData: { professionalId: teamId } }: Client, ids: string[],
): Promise<void> =>
  movePlaces(context, inGroups(ids, placesAtOnce).map((sessionIds) => ({ clientId, teamId, sessionIds })))

/** Whoever comes back from the archive has those of his places again that are still free. */
export async function returnPlaces(context: TransactionContext, client: Client): Promise<void> {
  let lost: string[] = []
  await context.db.clients.update(client._id, ({ subscriptionData }) => {
    lost = subscriptionData.lostPlaces ?? []
    delete subscriptionData.lostPlaces
  })
  const sessions = await context.db.liveSessions.find({ _id: oneOf(lost), removed: not(true) }, ['date', 'duration'])
  const toCome = sessions.filter((session) => isToCome(session, now()))
  await settlePlaces(context, client, toCome.map(({ _id }) => _id))
}
