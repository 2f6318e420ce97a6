import { between, missing, not, oneOf } from '@/both/selector'
import type { Instant } from '@/collections/types'
import { momentIn } from '@/server/agenda/shared/zones'
import type { Job } from '@/server/platform/jobs'
import { NtfGeneric } from '@/server/platform/push'
import type { Services } from '@/server/platform/services'

/** Where the owner wants it, clients are told every morning what is planned for them. A day of rest is silent. */
export const dayNotice: Job = {
  at: '30 7 * * *',
  catchUpHours: 3,
  async run(services, due) {
    const timeZone = services.settings.TIME_ZONE
    const today = due.toLocaleDateString('sv', { timeZone })
    // A task is dated at the midnight of whoever planned it, which lies between our two noons.
    const noons = [momentIn(timeZone, today, -1, '12:00'), momentIn(timeZone, today, 0, '12:00')] as const
    const wanting = { 'preferences.notify.calEvent': true, 'subscriptionData.teamProfessional': missing }
    for (const { _id } of await services.db.professionals.find(wanting, ['userId'])) {
      await tellTeam(services, _id, ...noons).catch((error: unknown) => console.error(`Aviso diario de ${_id}:`, error))
    }
  },
}

const listed = new Intl.ListFormat('es')

async function tellTeam(services: Services, teamId: string, start: Instant, end: Instant): Promise<void> {
  const { db } = services
  const clients = await db.clients.find({
    'subscriptionData.professionalId': teamId,
    'subscriptionData.archived': missing,
    'subscriptionData.status': not('canceled'),
  }, ['userId'])
  const tasks = await db.calEvents.find(
    { clientId: oneOf(clients.map(({ _id }) => _id)), date: between(start, end), removed: not(true), completed: false },
    ['clientId', 'title', 'createdAt'],
  )
  tasks.sort((one, other) => one.createdAt.localeCompare(other.createdAt))

  for (const { _id, userId } of clients) {
    const titles = tasks.filter(({ clientId }) => clientId === _id).map(({ title }) => title)
    if (!titles.length) continue
    await NtfGeneric(services, userId, teamId, 'Tu planificación de hoy', listed.format(titles), 'dashboardClient')
  }
}
