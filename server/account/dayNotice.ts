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
 * Notifies clients every morning of what is planned for the day, if the team's owner wants it. They get the notice at
 * 7:30 in their own time zone, so the job runs every half hour. Nothing is sent on a day of rest.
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
    // Lets others have their turn: calculating the times of thousands of invented zones takes a second.
    await tick()
    const ofToday = morningIn(zone, since, due)
    if (!ofToday) continue
    const there = clients.filter((client) => zoneOf(client) === zone)
    for (const client of there) await tell(services, teamId, client, ofToday)
  }
}

/**
 * Selects today's events in this zone, if 7:30 there lies between `since` and `due`. A task is dated at its planner's
 * midnight, which lies between the noons around the one here. A session belongs to the day on which it begins here.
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

/** Hours for which the notice is valid: a phone that is off until the next day must not show yesterday's plan. */
const hoursOfDay = 13
/** Events that are read for one client, while everybody else waits. Nobody plans nearly as many for a few days. */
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
