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
import { outboxWork } from '@/server/platform/outbox'
import type { TransactionContext } from '@/server/platform/transaction'

/**
 * Live sessions, and the events that copy them into the participants' calendars. Both get their content only here, so
 * that they cannot differ. The caller recalculates the compliance of the clients concerned.
 */

export type SessionForm = Omit<LiveSession, '_id' | 'owner' | 'team' | 'removed' | 'createdAt'>

/** The context of a team member's call, or of work that is done for the team later. */
type TeamContext = TransactionContext & { caller: Pick<MemberContext['caller'], 'teamId'> }

const hour = 3_600_000

/** True if `day` can be the midnight before `start`, even on the day that has 25 hours. */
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

/** Events per transaction. Everybody else waits while they are stored. */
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
  /** Missing in parts that an earlier version has stored, which concern all participants. */
  clientIds?: string[]
}

/** Adds the events of new sessions. Clients who have joined or left meanwhile already have the right ones. */
const giveCopies = outboxWork('copiesOfSessions', async (context, { sessionIds, clientIds }: Copies) => {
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

/** Returns the clients who have joined or left the session. */
function joinedOrLeft(before: LiveSession, after: LiveSession): string[] {
  const leaving = new Set(before.participants)
  const joining = after.participants.filter((clientId) => !leaving.delete(clientId))
  return [...joining, ...leaving]
}

/**
 * Changes a session of the caller's team, and its copies. `change` may throw a refusal. Clients who join get their
 * event on `ownDay`, if it is given, because they may live in another time zone.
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

  // If only places were taken or given up, the events of the other participants are still right.
  const hasSameContent = isDeepStrictEqual(copyOf(before), copyOf(after))
  const concerned = hasSameContent
    ? joinedOrLeft(before, after)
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
 * Returns the session id for results of a session that was moved after it had begun: they stay on their day, as a
 * session of their own. The start tells the day, since midnight differs for a trainer who travels.
 */
const resultsIdOf = (sessionId: string, start: Instant) => `${sessionId}-${start.slice(0, 10)}`

/** Undoes `resultsIdOf` for a session that was moved by mistake and is back on its day. Returns who has results. */
async function takeResultsBack(
  { db }: Pick<TransactionContext, 'db'>, { _id, date }: LiveSession, clientIds: string[],
): Promise<Set<string>> {
  const whose = new Set<string>()
  const logged = { 'payload._id': resultsIdOf(_id, date), 'removed': not(true), 'clientId': oneOf(clientIds) }
  await db.calEvents.updateAll(logged, (event) => {
    if (event.type !== 'liveSession') return
    event.payload._id = _id
    whose.add(event.clientId)
  })
  return whose
}

/** Returns the clients with an event of the session, even if they gave up their place after logging something. */
const holdersOf = async (db: TransactionContext['db'], sessionId: string): Promise<string[]> =>
  (await db.calEvents.find({ 'payload._id': sessionId, 'removed': not(true) }, ['clientId']))
    .map(({ clientId }) => clientId)

interface Revision {
  sessionId: string
  clientIds: string[]
  /** True if the session had begun when it was changed. */
  hadBegun: boolean
  /** The former start of a session that had begun, and was then moved into the future. */
  earlierStart?: Instant
  hasOtherDay: boolean
  ownDay?: Instant
}

/** Adds, updates and removes the clients' events, so that they match the session. */
const reviseCopies = outboxWork('revisedCopiesOfSessions', async (context, revision: Revision) => {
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
      return void (event.payload._id = resultsIdOf(sessionId, earlierStart))
    }
    if (!event.completed && resumed?.has(event.clientId)) return void (event.removed = true)
    holders.add(event.clientId)
    // Logged results of a session that took place are kept, even if the client has left it or it was deleted.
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

/** Removes a client from a session, and deletes the session if it was for this client alone. */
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

/** Gives up the places of an archived or deleted client, or returns those still free to a client who is back. */
const movePlaces = outboxWork('places of clients', async (given, { clientId, teamId, sessionIds }: Places) => {
  const context = { ...given, caller: { teamId } }
  const { db } = context
  // Reads and locks the client, who may have been archived or reactivated since this work was stored.
  const client = await db.clients.update(clientId, ({ subscriptionData }) => {
    if (!subscriptionData.archived) return
    // Includes the places that the client had not got back yet.
    subscriptionData.lostPlaces = [...new Set([...subscriptionData.lostPlaces ?? [], ...sessionIds])]
  })
  const isBack = !!client && !client.subscriptionData.archived
  for (const { _id } of await db.liveSessions.find({ _id: oneOf(sessionIds), removed: not(true) }, [])) {
    if (!isBack) await takeOut(context, _id, clientId)
    else await changeSession(context, _id, (session) => {
      // A trainer may have closed the session for booking meanwhile.
      const isFree = isBookable(session) && !isFull(session)
      if (isFree && !session.participants.includes(clientId)) session.participants.push(clientId)
    })
  }
})

/** Sessions per transaction, so that others get their turn in between. */
const placesAtOnce = 10

export const settlePlaces = (
  context: TransactionContext, { _id: clientId, subscriptionData: { professionalId: teamId } }: Client, ids: string[],
): Promise<void> =>
  movePlaces(context, inGroups(ids, placesAtOnce).map((sessionIds) => ({ clientId, teamId, sessionIds })))

/** Gives a reactivated client back the lost places that are still free. */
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
