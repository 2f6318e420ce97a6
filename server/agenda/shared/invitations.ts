import { missing, oneOf } from '@/both/platform/selector'
import type { LiveSession } from '@/collections/sessions'
import { now } from '@/collections/types'
import type { Context } from '@/server/platform/declare'
import { type Brand, brandOfTeam } from '@/server/platform/mail/brand'
import { type Letter, letter, proper } from '@/server/platform/mail/letter'
import { report } from '@/server/platform/report'
import { inWords, zonesOf } from './zones'

/** Tells each client of the sessions that are still to come, in one mail however many they are. */
export function invite(context: Context<'trainer'>, clientIds: string[], sessions: LiveSession[]): void {
  const coming = sessions.filter(({ date }) => date > now()).sort((one, other) => one.date.localeCompare(other.date))
  if (!coming.length || !clientIds.length) return
  context.afterAnswer(async () => {
    const { db, mail, caller } = context
    const brand = await brandOfTeam(context, caller.teamId)
    const invited = { '_id': oneOf(clientIds), 'subscriptionData.archived': missing }
    const fields = ['userId', 'personalData.name', 'personalData.email'] as const
    const clients = await db.clients.find(invited, fields)
    const zones = await zonesOf(context, clients.map(({ userId }) => userId))
    for (const { userId, personalData } of clients) {
      // There the agenda opens, or for whoever is not signed in the clients' login, not the trainers'.
      const invitation = invitationLetter(brand, personalData.name, coming, zones.get(userId), `${brand.address}/`)
      // One address that fails does not keep the others from their mail.
      await mail.send({ to: personalData.email, ...invitation })
        .catch((error: unknown) => report('Invitación a una sesión', error))
    }
  })
}

const kinds = { online: 'online', face2face: 'presencial' }
const mostNamed = 8

/** The hours are those of the client's time zone; until he has opened the page, of where the session was planned. */
function invitationLetter(
  brand: Brand, name: string, sessions: LiveSession[], zone: string | undefined, link: string,
): Letter {
  const only = sessions.length === 1 ? sessions[0] : undefined
  const more = sessions.length - mostNamed
  return letter(brand, {
    subject: only ? `Tienes una sesión: ${only.title}` : `Tienes ${sessions.length} sesiones nuevas`,
    greeting: `¡Hola, ${proper(name)}!`,
    paragraphs: [
      `${brand.name} te ha invitado a ${only ? 'esta sesión' : 'estas sesiones'}:`,
      ...sessions.slice(0, mostNamed).map(({ title, sessionType, date, timeZone }) =>
        `${title} (${kinds[sessionType]}): ${inWords(zone ?? timeZone, date)}`),
      more > 0 ? `Y ${more} más, que encontrarás en tu agenda.` : (only?.details ?? ''),
    ].filter(Boolean),
    button: { label: 'Ver mi agenda', link },
  })
}
