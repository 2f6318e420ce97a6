import { properName } from '@/both/people'
import { Refusal } from '@/both/platform/caller'
import { missing, present } from '@/both/platform/selector'
import type { Job } from '@/server/platform/jobs'
import { report } from '@/server/platform/report'
import { retryAfterOutage } from '@/server/platform/retryAfterOutage'
import type { Services } from '@/server/platform/services'
import { expectAddress, syncContacts } from './activeCampaign'

/** Copies a team's clients, except archived ones, to its owner's marketing account. Returns the declined addresses. */
export async function syncClients({ db, settings, secretKey, closing }: Services, teamId: string): Promise<string[]> {
  const owner = await db.professionals.get(teamId, ['personalData.activeCampaign'])
  const address = owner?.personalData.activeCampaign?.URL
  const key = (await db.secrets.get(teamId))?.activeCampaignKey
  if (!address || !key) throw new Refusal('Guarda primero la URL y la clave de tu cuenta de ActiveCampaign.')
  expectAddress(settings, address)

  const clients = await db.clients.find(
    { 'subscriptionData.professionalId': teamId, 'subscriptionData.archived': missing },
    ['personalData.email', 'personalData.name', 'personalData.surname'],
  )
  const contacts = clients.map(({ personalData: { email, name, surname } }) =>
    ({ email, firstName: properName(name), lastName: properName(surname) }))
  const declined = await syncContacts({ address, key: secretKey.decrypt(key) }, contacts, closing)
  return declined.map(({ email }) => email)
}

/** Synchronises all marketing accounts at the same time, so that a slow or failing one does not delay the others. */
export const syncMarketing: Job = {
  at: '0 3 * * *',
  catchUpHours: 20,
  async run(services) {
    const owners = await services.db.professionals.find({ 'personalData.activeCampaign.URL': present }, ['userId'])
    await Promise.all(owners.map(async ({ _id }) => {
      try {
        const declined = await retryAfterOutage(services, () => syncClients(services, _id))
        if (declined.length) console.error(`ActiveCampaign de ${_id}: ${declined.length} contactos rechazados`)
      } catch (error) {
        report(`ActiveCampaign de ${_id}`, error)
      }
    }))
  },
}
