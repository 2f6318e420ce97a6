import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import type { LiveSession } from '@/collections/sessions'
import type { Instant } from '@/collections/types'
import { before, containingAny, from, matcher, type Selector } from '../platform/selector'

/** Who may book a place in which live session. */

type Places = Pick<LiveSession, 'limit' | 'participants'>

/** A limit that is empty or 0 is no limit. */
const isLimited = ({ limit }: Pick<LiveSession, 'limit'>): boolean => Number(limit) > 0

const freePlaces = (session: Places): number =>
  isLimited(session) ? Math.max(Number(session.limit) - session.participants.length, 0) : Infinity

export const isFull = (session: Places): boolean => freePlaces(session) === 0

export const noFreePlaces = 'Esta sesión no tiene plazas libres'
export const sessionGone = 'Esta sesión ya no existe.'

/** Clients book it themselves: any of them, or those with one of its tags. */
export const isBookable = (session: Pick<LiveSession, 'public' | 'tags'>): boolean =>
  session.public || session.tags !== 'public'

type Horizon = NonNullable<Professional['bookingPreferences']>['bookSince']

export const meantFor = ({ tags = [] }: Pick<Client, 'tags'>): Selector<LiveSession> =>
  ({ anyOf: [{ public: true }, { tags: containingAny(tags) }] })

/** A session can be booked until it starts, and from so many days before the midnight of its day. */
export function withinHorizon(horizon: Horizon, at: Instant): Selector<LiveSession> {
  if (horizon !== 'day' && horizon !== 'week') return { date: from(at) }
  const ahead = { day: 1, week: 7 }[horizon] * 24 * 3_600_000
  return { date: from(at), day: before(new Date(Date.parse(at) + ahead).toISOString()) }
}

/** Why the client cannot take a place in a session of their team, if they cannot. */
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
