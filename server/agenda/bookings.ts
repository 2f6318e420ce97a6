import { bookingProblem, isBookable, meantFor, withinHorizon } from '@/both/agenda/booking'
import { Refusal, type Trainee } from '@/both/platform/caller'
import { containing, from, not, type Selector } from '@/both/platform/selector'
import { clientOf } from '@/both/rights'
import type { LiveSession } from '@/collections/sessions'
import { now } from '@/collections/types'
import { reviewCompliance } from '@/server/planning/shared/compliance'
import { id, instant, optional } from '@/server/platform/arguments'
import { ownAmong } from '@/server/platform/database/documents/fields'
import { expectOwn, method, publication, type PublicationContext } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { changeSession, leave } from './shared/sessions'

/**
 * Methods by which clients book and cancel live sessions. Both succeed if they are already done: without a connection,
 * or on another device, a client presses again before the first call has arrived.
 */

export const bookingMethods = {
  addNewParticipantLiveSession: method(
    'client',
    [id, id, optional(instant), optional(instant)],
    async (context, sessionId, clientId, day, shownDate) => {
      const { db, caller } = context
      const client = await clientOf(db, caller, clientId)
      const owner = await db.professionals.get(caller.teamId, ['bookingPreferences'])
      const book = (session: LiveSession) => {
        if (session.participants.includes(clientId)) return
        // The session was moved while the booking waited for a connection.
        if (shownDate && shownDate !== session.date) {
          throw new Refusal('La sesión ha cambiado de hora. Mira si te viene bien, y resérvala de nuevo.')
        }
        const problem = bookingProblem(session, client, owner?.bookingPreferences?.bookSince, now())
        if (problem) throw new Refusal(problem)
        session.participants.push(clientId)
      }
      await changeSession(context, sessionId, book, day)
      reviewCompliance(context, [clientId])
    },
  ),

  removeParticipantLiveSession: method('client', [id, id], async (context, sessionId, clientId) => {
    expectOwn(clientId, context.caller.clientId)
    const { before } = await changeSession(context, sessionId, (session) => {
      if (!session.participants.includes(clientId)) return
      if (!isBookable(session)) throw new Refusal('Habla con tu entrenador para cancelar esta sesión.')
      if (session.date < now()) throw new Refusal('Esta sesión ya ha empezado.')
      leave(session, clientId)
    })
    // Without this, a client who was archived before this call arrived would get the place back later.
    if (!before.participants.includes(clientId)) await context.db.clients.update(clientId, ({ subscriptionData }) => {
      subscriptionData.lostPlaces = subscriptionData.lostPlaces?.filter((each) => each !== sessionId)
    })
    reviewCompliance(context, [clientId])
  }),
}

/**
 * Fields of a session that a client may book. The link is for participants, of whom the client sees only the number.
 */
const fieldsToBook = ({ clientId }: Trainee) => [
  'title', 'details', 'date', 'duration', 'sessionType', 'source', 'limit', 'public', 'tags',
  ownAmong('participants', clientId),
] as const
export const fieldsOnceBooked = (client: Trainee) => [...fieldsToBook(client), 'joinURL', 'day', 'timeZone'] as const

const longestOffer = 500

/** Selects the coming sessions that the client may book, full or not, and those that the client has booked. */
async function offered({ caller, follow }: PublicationContext<'client'>): Promise<Selector<LiveSession> | undefined> {
  const [client] = await follow(
    query('clients', { _id: caller.clientId }, ['tags', 'subscriptionData.archived']),
  )
  const [owner] = await follow(
    query('professionals', { _id: caller.teamId }, ['bookingPreferences']),
  )
  if (!client || client.subscriptionData.archived) return undefined
  const open = { ...meantFor(client), ...withinHorizon(owner?.bookingPreferences?.bookSince, now()) }
  const booked = { participants: containing(caller.clientId), anyOf: [{ public: true }, { tags: not('public') }] }
  return { team: caller.teamId, removed: not(true), date: from(now()), anyOf: [open, booked] }
}

export const bookingPublications = {
  /** Sessions to book and booked ones, the nearest first. */
  publicFutureLiveSessionsForClient: publication('client', [], async (context) => {
    // At their trainer's midnight, the sessions of another day can be booked.
    context.againNextHour()
    const sessions = await offered(context)
    const nearest = { order: 'date', limit: longestOffer } as const
    return sessions ? [query('liveSessions', sessions, fieldsToBook(context.caller), nearest)] : []
  }),

  /** One session. A client also gets the whole calendar event that copies it. */
  singleLiveSession: publication('member', [id], async (context, _id) => {
    const { caller } = context
    const session = { _id, team: caller.teamId, removed: not(true) }
    if (caller.kind === 'trainer') return [query('liveSessions', session)]
    const sessions = await offered({ ...context, caller })
    return [
      query('liveSessions', { ...session, participants: containing(caller.clientId) }, fieldsOnceBooked(caller)),
      query('calEvents', { 'payload._id': _id, 'clientId': caller.clientId, 'removed': not(true) }),
      ...(sessions ? [query('liveSessions', { ...sessions, _id }, fieldsToBook(caller))] : []),
    ]
  }),
}
