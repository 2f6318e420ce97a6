import { fileCollectionNames } from '@/collections/files'
import { batchesOf } from '../database/batches'
import { textSql } from '../database/documents/sql'
import type { ServerCollection } from '../database/documents/types'
import type { Job } from '../jobs'
import type { Services } from '../services'
import { fullTeam } from './usage'

/**
 * The bytes that a team may store, files included, and that each client adds to this: several times what the most
 * diligent studio has after years.
 */
const gigabyte = 1024 ** 3
const [roomOfTeam, roomOfClient] = [10 * gigabyte, 2 * gigabyte]

/** Uses of `fullTeam`, whose limit is one a day. A full team stays marked for two days, or until it is measured. */
const untilNextNight = 2

/** Collections with large documents, and the fields with their owner, a person or a team. The first value counts. */
const places: [collection: ServerCollection, ...owners: string[]][] = [
  ['calEvents', 'clientId'], ['messages', 'from._id'], ['VoiceNotes', 'meta.from'], ['Documents', 'meta.team'],
  ['Images', 'meta.clientId', 'meta.team'],
  ['exercises', 'team'], ['workouts', 'team'], ['programs', 'team'], ['recipes', 'team'], ['food', 'team'],
  ['nutritionPlans', 'team'], ['videoSessions', 'team'], ['liveSessions', 'team'],
  // Unfinished uploads take space too. Finished ones are counted twice for a month, which no studio notices.
  ['uploads', 'file.meta.from', 'file.meta.team'],
]

/** Returns SQL for the size of a document. A file's size is in its record. Others are measured without being read. */
const sizeIn = (collection: ServerCollection) =>
  ([...fileCollectionNames, 'uploads'].includes(collection)
    ? `(coalesce(doc -> 'file', doc) ->> 'size')::float8`
    : 'pg_column_size(doc)')

/**
 * Measures all teams that are due. Reads each collection once, in batches: to add up a million tasks of one person in
 * one statement would block everybody.
 */
async function measure(services: Services, isDue: (team: string) => boolean): Promise<void> {
  /** The team of each person. */
  const teams = new Map<string, string>()
  /** The bytes that each team has left. */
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
  // Clients whom no trainer has accepted yet are left out, and take no space from the others.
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
  /** Teams that were full may have deleted something. */
  measureFullTeams: {
    at: '*/5 * * * *',
    run: (services) => measure(services, (team) => services.limits.isUsed(fullTeam(team))),
  },
} satisfies Record<string, Job>
