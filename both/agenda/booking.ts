import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import type { LiveSession } from '@/collections/sessions'
import type { Instant } from '@/collections/types'
import { before, containingAny, from, matcher, type Selector } from '../platform/selector'

/** The rules for booking a place in a live session. */

/** Clients in one session at most. Each of them gets a mail and an event. */
export const mostParticipants = 1000

type Places = Pick<LiveSession, 'limit' | 'participants'>

/** True if the number of places is limited. An empty limit or 0 means no limit. */
const isLimited = ({ limit }: Pick<LiveSession, 'limit'>): boolean => Number(limit) > 0

const freePlaces = (session: Places): number =>
  isLimited(session) ? Math.max(Number(session.limit) - session.participants.length, 0) : Infinity

export const isFull = (session: Places): boolean => freePlaces(session) === 0

export const noFreePlaces = 'Esta sesión no tiene plazas libres'
export const sessionGone = 'Esta sesión ya no existe.'

/**
 * True if clients can book the session themselves: all clients, or those with one of its tags. A session that nobody
 * can book has `public: false`, and still the tags 'public'.
 */
export const isBookable = (session: Pick<LiveSession, 'public' | 'tags'>): boolean =>
  session.public || session.tags !== 'public'

type Horizon = NonNullable<Professional['bookingPreferences']>['bookSince']

export const meantFor = ({ tags = [] }: Pick<Client, 'tags'>): Selector<LiveSession> =>
  ({ anyOf: [{ public: true }, { tags: containingAny(tags) }] })

/** Selects the sessions that can be booked now: from `horizon` before the midnight of their day until they start. */
export function withinHorizon(horizon: Horizon, at: Instant): Selector<LiveSession> {
  if (horizon !== 'day' && horizon !== 'week') return { date: from(at) }
  const ahead = { day: 1, week: 7 }[horizon] * 24 * 3_600_000
  return { date: from(at), day: before(new Date(Date.parse(at) + ahead).toISOString()) }
}

/** Returns why the client cannot book this session of their team, or nothing if they can. */
export function bookingProblem(
  session: LiveSession,
  client: Pick<Client, 'tags' | 'subscriptionData'>,
  horizon: Horizon,
  at: Instant,
): string | undefined {
  if (client.subscriptionData.archived) return 'Tu suscripción ha caducado. Actívala de nuevo para reservar.'
  if (!matcher(meantFor(client))(session)) return 'Esta sesión no está disponible para ti.'
  if (session.date < at) return 'Esta sesión ya ha empezado.'
  if (!matcher(withinHorizon(horizon, at))(session)) return 'Todavía no puedes reservar esta sesión.'
  return isFull(session) ? noFreePlaces : undefined
}
