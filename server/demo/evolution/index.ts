import { bodyWeightId } from '@/both/evolution/metrics'
import type { Client } from '@/collections/clients'
import type { ClientMetric, MeasurementCheck, ProgressPhotoSet } from '@/collections/evolution'
import { recalculateComplianceClient } from '@/server/planning/shared/compliance'
import { daysFromNow, midnight } from '../days'
import { storePicture } from '../files'
import { demoClients, plainName } from '../people'
import planning from '../planning'
import { clientNamed, records, type Studio } from '../records'
import { checksOf, entryDate, restingPulse } from './checks'

/** Goals of the clients who train, notes about them, and the days of their photos. */
const stories: Record<string, { weight: string; notes: string; photoDays?: number[] }> = {
  Marta: {
    weight: '64',
    notes: 'Bajar despacio, sin perder energía en las tiradas largas.\nVigilar la rodilla derecha en las bajadas.',
    photoDays: [-140, -70, -14],
  },
  Javier: {
    weight: '90.5',
    notes: 'Le cuesta la cena cuando viaja: revisarlo en cada control.',
    photoDays: [-84, -42, -14],
  },
  Carmen: { weight: '63', notes: 'Mantener el peso. La espalda va mejor desde que camina a diario.' },
  Pablo: { weight: '78', notes: 'Subir medio kilo por semana como mucho.' },
}

/** Checks that match the tasks of the calendar, with goals and photos. */
export default records(async (studio) => {
  await planning(studio)

  for (const person of demoClients) {
    const story = stories[person.name]
    if (!story) continue
    const client = clientNamed(studio, person.name)
    const checks = checksOf(person).map(({ check }) => check).toReversed()
    const photos: ProgressPhotoSet[] = []
    for (const [stage, day] of (story.photoDays ?? []).entries()) {
      photos.unshift(await photoTask(studio, client, `${plainName(person)}-${stage + 1}`, day))
    }

    const goals: Record<string, string> = { [bodyWeightId]: story.weight, [restingPulse.id]: '60' }
    await studio.db.clients.update(client._id, ({ evolution }) => {
      const metrics = evolution.metrics.map((metric) => ({ ...followed(metric, checks), goal: goals[metric.id] }))
      Object.assign(evolution, { goalText: `${person.goal}.\n${story.notes}`, metrics, checks, photos })
    })
    await recalculateComplianceClient(studio, client._id)
  }
})

function followed(metric: ClientMetric, checks: MeasurementCheck[]): ClientMetric {
  const data = checks.slice(-1).map(({ date, metrics }) => ({ t: date, y: metrics[metric.id] ?? '' }))
  return { ...metric, data, current: checks[0]?.metrics[metric.id], updatedAt: checks[0]?.date }
}

/** Stores three photos, and the completed task that asked for them. */
async function photoTask(studio: Studio, client: Client, name: string, day: number): Promise<ProgressPhotoSet> {
  const { db, laura } = studio
  const meta = { team: laura._id, professionalId: laura._id, clientId: client._id, createdAt: daysFromNow(day) }
  const [front, side, back] = await Promise.all(['front', 'side', 'back'].map((view) =>
    storePicture(studio, `progress/${name}-${view}.jpg`, { type: 'bodyPhoto', ...meta })))

  const photo = { front, side, back, id: name, date: entryDate(day) }
  await db.calEvents.insert({
    type: 'bodyPhoto', title: 'Fotos de progreso', clientId: client._id, professionalId: laura.userId, photo,
    date: midnight(day), completed: true, removed: false, createdAt: daysFromNow(day - 7),
  })
  return photo
}
