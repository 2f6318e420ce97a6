import { setImmediate as tick } from 'node:timers/promises'
import { dayIn } from '@/both/agenda/times'
import { between, matcher, missing, not, type Selector } from '@/both/platform/selector'
import type { CalEvent } from '@/collections/calEvents'
import type { Client } from '@/collections/clients'
import { momentIn, zonesOf } from '@/server/agenda/shared/zones'
import type { Job } from '@/server/platform/jobs'
import { NtfGeneric } from '@/server/platform/notices'
import { report } from '@/server/platform/report'
import { retryAfterOutage } from '@/server/platform/retryAfterOutage'
import type { Services } from '@/server/platform/services'

/**
 * Where the owner wants it, clients are told every morning what is planned for them: at half past seven where they
 * live, which somewhere in the world it is every half hour. A day of rest is silent.
 */
export const dayNotice: Job = {
  at: '0,30 * * * *',
  catchUpHours: 3,
  async run(services, due, since = due) {
    const wanting = { 'preferences.notify.calEvent': true, 'subscriptionData.teamProfessional': missing }
    for (const { _id } of await services.db.professionals.find(wanting, ['userId'])) {
      await retryAfterOutage(services, () => tellTeam(services, _id, since, due))
        .catch((error: unknown) => report(`Aviso diario de ${_id}`, error))
    }
  },
}

type Told = Pick<Client, '_id' | 'userId'>

async function tellTeam(services: Services, teamId: string, since: Date, due: Date): Promise<void> {
  const clients: Told[] = await services.db.clients.find({
    'subscriptionData.professionalId': teamId,
    'subscriptionData.archived': missing,
    'subscriptionData.status': not('canceled'),
  }, ['userId'])
  const zones = await zonesOf(services, clients.map(({ userId }) => userId))
  const zoneOf = ({ userId }: Told) => zones.get(userId) ?? services.settings.TIME_ZONE
  for (const zone of new Set(clients.map(zoneOf))) {
    // To reckon in thousands of made-up ones takes a second.
    await tick()
    const ofToday = morningIn(zone, since, due)
    if (!ofToday) continue
    const there = clients.filter((client) => zoneOf(client) === zone)
    for (const client of there) await tell(services, teamId, client, ofToday)
  }
}

/**
 * If a morning has come there between the two moments, what is planned for its day. A task is dated at the midnight of
 * whoever planned it, which lies between the noons around this one; a session is of the day on which it begins there.
 */
function morningIn(zone: string, since: Date, due: Date): Selector<CalEvent> | undefined {
  const today = dayIn(zone, due)
  const at = (daysLater: number, time?: string) => momentIn(zone, today, daysLater, time)
  const morning = at(0, '07:30')
  if (morning <= since.toISOString() || morning > due.toISOString()) return undefined
  return {
    date: between(at(-2), at(1)),
    anyOf: [
      { type: not('liveSession'), date: between(at(-1, '12:00'), at(0, '12:00')) },
      { 'type': 'liveSession', 'payload.date': between(at(0), at(1)) },
    ],
  }
}

/** Whose phone is off until the next day must not take yesterday's plan for today's. */
const hoursOfDay = 13
/** Far more than anybody plans for some days. Everybody else waits while they are read. */
const mostAround = 500
const known = ['type', 'date', 'title', 'payload.date', 'removed', 'completed', 'createdAt'] as const
const listed = new Intl.ListFormat('es')

async function tell(
  services: Services, teamId: string, { _id, userId }: Told, { date, ...ofToday }: Selector<CalEvent>,
): Promise<void> {
  const around = await services.db.calEvents.some({ clientId: _id, date }, mostAround, known)
  const pending: object = { ...ofToday, removed: not(true), completed: false }
  const tasks = around.filter(matcher(pending)).toSorted((one, other) => one.createdAt.localeCompare(other.createdAt))
  if (!tasks.length) return
  const text = listed.format(tasks.map(({ title }) => title))
  await NtfGeneric(services, userId, teamId, 'Tu planificación de hoy', text, 'dashboardClient', hoursOfDay, true)
}
