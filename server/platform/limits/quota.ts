import { fileCollectionNames } from '@/collections/files'
import { batchesOf } from '../database/batches'
import { textSql } from '../database/documents/sql'
import type { ServerCollection } from '../database/documents/types'
import type { Job } from '../jobs'
import type { Services } from '../services'
import { fullTeam } from './usage'

/** The quota of a team, its files included: several times what the most diligent studio has after years. */
const gigabyte = 1024 ** 3
const [roomOfTeam, roomOfClient] = [10 * gigabyte, 2 * gigabyte]

/** Two days' worth of a limit of one a day leaves no room for a day. */
const untilNextNight = 2

/** Where the large things lie, and whose they are: a person's or a team's, as the first field says that has a value. */
const places: [collection: ServerCollection, ...owners: string[]][] = [
  ['calEvents', 'clientId'], ['messages', 'from._id'], ['VoiceNotes', 'meta.from'], ['Documents', 'meta.team'],
  ['Images', 'meta.clientId', 'meta.team'],
  ['exercises', 'team'], ['workouts', 'team'], ['programs', 'team'], ['recipes', 'team'], ['food', 'team'],
  ['nutritionPlans', 'team'], ['videoSessions', 'team'], ['liveSessions', 'team'],
  // What never arrives whole takes room as well. The rest counts twice for a month, which no studio notices.
  ['uploads', 'file.meta.from', 'file.meta.team'],
]

/** A file's record tells how large the file is; of all other documents that is known without reading them. */
const sizeIn = (collection: ServerCollection) =>
  ([...fileCollectionNames, 'uploads'].includes(collection)
    ? `(coalesce(doc -> 'file', doc) ->> 'size')::float8`
    : 'pg_column_size(doc)')

/** All is looked through once, in parts: to add up a million tasks of one person at once would hold up everybody. */
async function measure(services: Services, isDue: (team: string) => boolean): Promise<void> {
  /** For each person the team. */
  const teams = new Map<string, string>()
  /** For each team what is left. */
  const room = new Map<string, number>()
  const take = (team: string, size: number) => room.set(team, (room.get(team) ?? 0) - size)

  const trainersTeam = `coalesce(${textSql('subscriptionData.teamProfessional')}, id)`
  for await (const batch of batchesOf<string>(services, 'professionals', trainersTeam)) {
    for (const { id, found: team } of batch.filter(({ found }) => isDue(found))) {
      teams.set(id, team)
      room.set(team, roomOfTeam)
    }
  }
  if (!room.size) return
  // Whom nobody has accepted takes no room from those who are there.
  const clientsTeam = `CASE WHEN ${textSql('subscriptionData.isUninvited')} IS NULL
    THEN ${textSql('subscriptionData.professionalId')} END`
  for await (const batch of batchesOf<string>(services, 'clients', clientsTeam, [])) {
    for (const { id, found: team } of batch.filter(({ found }) => room.has(found))) {
      teams.set(id, team)
      take(team, -roomOfClient)
    }
  }
  for (const [collection, ...owners] of places) {
    const sizes = `jsonb_build_array(coalesce(${owners.map(textSql).join()}), ${sizeIn(collection)})`
    for await (const batch of batchesOf<[owner: string, size: number]>(services, collection, sizes)) {
      for (const { found: [owner, size] } of batch) {
        const team = teams.get(owner)
        if (team) take(team, size)
      }
    }
  }
  for (const [team, left] of room) {
    services.limits.forget(fullTeam(team))
    if (left < 0) services.limits.add(fullTeam(team, untilNextNight))
  }
}

export const quotaJobs = {
  measureTeams: { at: '20 4 * * *', catchUpHours: 24, run: (services) => measure(services, () => true) },
  /** Those that were full may have made room. */
  measureFullTeams: {
    at: '*/5 * * * *',
    run: (services) => measure(services, (team) => services.limits.isUsed(fullTeam(team))),
  },
} satisfies Record<string, Job>
