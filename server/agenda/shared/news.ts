import { isToCome } from '@/both/agenda/held'
import { missing, oneOf } from '@/both/platform/selector'
import type { LiveSession } from '@/collections/sessions'
import { now } from '@/collections/types'
import { markNews } from '@/server/planning/shared/planned'
import type { MemberContext } from '@/server/platform/declare'
import { inGroups } from '@/server/platform/groups'
import { type Brand, brandOfTeam } from '@/server/platform/mail/brand'
import { inTheChat, type Letter, letter, proper } from '@/server/platform/mail/letter'
import { report } from '@/server/platform/report'
import type { Changed } from './sessions'
import { inWords, zonesOf } from './zones'

/** Mails to clients about their live sessions. There are none about past sessions. */

const isNews = (session: LiveSession) => isToCome(session, now())

export function invite(context: MemberContext, clientIds: string[], sessions: LiveSession[]): void {
  mail(context, clientIds, sessions.filter(isNews), ([first, ...more]) => (more.length
    ? { subject: `Tienes ${more.length + 1} sesiones nuevas`, opening: 'te ha invitado a estas sesiones' }
    : { subject: `Tienes una sesión: ${first.title}`, opening: 'te ha invitado a esta sesión', closing: first.details }
  ))
}

export async function tellCancelled(
  context: MemberContext, clientIds: string[], sessions: LiveSession[],
): Promise<void> {
  const cancelled = sessions.filter(isNews)
  if (cancelled.length) await markNews(context, clientIds)
  mail(context, clientIds, cancelled, ([first, ...more]) => (more.length
    ? { subject: `${more.length + 1} sesiones canceladas`, opening: 'ha cancelado estas sesiones tuyas' }
    : { subject: `Sesión cancelada: ${first.title}`, opening: 'ha cancelado tu sesión' }
  ))
}

/** Tells the former participants that the session has another date, is held elsewhere, or is cancelled for them. */
export async function tellChange(context: MemberContext, { before, after }: Changed): Promise<void> {
  const stays = (clientId: string) => !after.removed && after.participants.includes(clientId)
  await tellCancelled(context, before.participants.filter((clientId) => !stays(clientId)), [before])
  const isMoved = before.date !== after.date
  const isElsewhere = before.sessionType !== after.sessionType
  if (!(isMoved || isElsewhere) || !(isNews(before) || isNews(after))) return

  const staying = before.participants.filter(stays)
  await markNews(context, staying)
  mail(context, staying, [after], (_changed, when) => {
    const former = [isMoved && when(before), isElsewhere && kinds[before.sessionType]].filter(Boolean)
    return {
      ...isMoved
        ? { subject: `Nueva fecha: ${after.title}`, opening: 'ha cambiado la fecha de tu sesión' }
        : { subject: `Ahora ${kinds[after.sessionType]}: ${after.title}`, opening: 'ha cambiado tu sesión' },
      closing: `Antes era: ${former.join(', ')}`,
    }
  })
}

interface News {
  subject: string
  /** The mail's text between the studio's name and the list of sessions, such as "ha cancelado tu sesión". */
  opening: string
  closing?: string
}
type Sessions = [LiveSession, ...LiveSession[]]
type When = (session: LiveSession) => string

/** Sends each client one mail about all the sessions. */
function mail(
  context: MemberContext,
  clientIds: string[],
  sessions: LiveSession[],
  newsOf: (sessions: Sessions, when: When) => News,
): void {
  const [first, ...more] = sessions.toSorted((one, other) => one.date.localeCompare(other.date))
  if (!first || !clientIds.length) return
  const told: Sessions = [first, ...more]
  context.afterAnswer(async () => {
    const brand = await brandOfTeam(context, context.caller.teamId)
    // In groups, so that others get their turn in between.
    for (const group of inGroups(clientIds)) {
      for (const { zone, personalData } of await readersOf(context, group)) {
        const when: When = (session) => hourFor(zone, session)
        const written = sessionsLetter(brand, personalData.name, told, when, newsOf(told, when))
        // A failed mail is only reported, so that the others are still sent.
        await context.mail.send({ to: personalData.email, ...written })
          .catch((error: unknown) => report('Aviso de una sesión', error))
      }
    }
  })
}

/**
 * Returns the session's time in words, as the client's app shows it. If it was planned in another time zone, names the
 * client's, as in "lunes, 3 de mayo, 12:30 hora de Nueva York". For a session in person, the other time follows in
 * brackets: one of the two was travelling, and only the client knows who.
 */
function hourFor(zone: string | undefined, { sessionType, timeZone, date }: LiveSession): string {
  const there = inWords(timeZone, date)
  if (!zone || inWords(zone, date) === there) return there
  const here = inWords(zone, date, 'shortGeneric')
  return sessionType === 'online' ? here : `${here} (${inWords(timeZone, date, 'shortGeneric')})`
}

async function readersOf(context: MemberContext, clientIds: string[]) {
  const concerned = { '_id': oneOf(clientIds), 'subscriptionData.archived': missing }
  const clients = await context.db.clients.find(concerned, ['userId', 'personalData.name', 'personalData.email'])
  const zones = await zonesOf(context, clients.map(({ userId }) => userId))
  return clients.map(({ userId, personalData }) => ({ personalData, zone: zones.get(userId) }))
}

const kinds = { online: 'online', face2face: 'presencial' }
const mostNamed = 8

function sessionsLetter(
  brand: Brand, name: string, sessions: Sessions, when: When, { subject, opening, closing = '' }: News,
): Letter {
  const unnamed = sessions.length - mostNamed
  return letter(brand, {
    subject,
    greeting: `¡Hola, ${proper(name)}!`,
    paragraphs: [
      `${brand.name} ${opening}:`,
      ...sessions.slice(0, mostNamed).map((session) =>
        `${session.title} (${kinds[session.sessionType]}): ${when(session)}`),
      unnamed > 0 ? `Y ${unnamed} más. Tu agenda está al día.` : closing,
    ],
    // This address opens the agenda. Somebody who is signed out gets the clients' login there, not the trainers'.
    button: { label: 'Ver mi agenda', link: `${brand.address}/` },
    note: inTheChat,
  })
}
