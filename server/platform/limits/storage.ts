import { missing } from '@/both/platform/selector'
import { fileCollectionNames } from '@/collections/files'
import type { Database } from '../database/database'
import type { ServerCollection } from '../database/schema'
import { fieldSql } from '../database/sql'
import type { Job } from '../jobs'
import type { Services } from '../services'
import { fullTeam } from './usage'

/** What a team may store in all, its files included: several times what the most diligent studio has after years. */
const gigabyte = 1024 ** 3
const roomFor = (clients: number) => (10 + 2 * clients) * gigabyte

/** Two days' worth of a limit of one a day leaves no room for a day. */
const untilNextNight = 2

/** What has a value in the field `unless` counts elsewhere. */
type Place = [collection: ServerCollection, owner: string, unless?: string]

/** Where the large things of a client or trainer lie, and those that belong to their whole team. */
const ofPerson: Place[] = [
  ['calEvents', 'clientId'], ['messages', 'from._id'], ['VoiceNotes', 'meta.from'], ['Images', 'meta.clientId'],
]
const ofTeam: Place[] = [
  ['exercises', 'team'], ['workouts', 'team'], ['programs', 'team'], ['recipes', 'team'], ['food', 'team'],
  ['nutritionPlans', 'team'], ['videoSessions', 'team'], ['liveSessions', 'team'], ['Documents', 'meta.team'],
  ['Images', 'meta.team', 'meta.clientId'],
]

/** A file's record tells how large the file is; of all other documents that is known without reading them. */
const sizeIn = ([collection, owner, unless]: Place) => {
  const isFile = fileCollectionNames.some((name) => name === collection)
  const size = isFile ? `(doc ->> 'size')::float8` : 'pg_column_size(doc)'
  const others = unless ? ` AND coalesce(${fieldSql(unless)}, 'null') = 'null'` : ''
  return `(SELECT coalesce(sum(${size}), 0) FROM "${collection}" WHERE ${fieldSql(owner)} = $1::jsonb${others})`
}

async function sizeOf(database: Database, places: Place[], owner: string): Promise<number> {
  const sql = `SELECT (${places.map(sizeIn).join(' + ')})::float8 AS size`
  const [row] = await database.query<{ size: number }>(sql, [JSON.stringify(owner)])
  return row?.size ?? 0
}

/** One person after the other, so that all others have their turn. */
async function measure({ db, database, limits }: Services, isDue: (team: string) => boolean): Promise<void> {
  const owners = await db.professionals.find({ 'subscriptionData.teamProfessional': missing }, [])
  for (const { _id: team } of owners.filter(({ _id }) => isDue(_id))) {
    const trainers = await db.professionals.find({ 'subscriptionData.teamProfessional': team }, [])
    // Whom nobody has accepted takes no room from those who are there.
    const clients = await db.clients.find(
      { 'subscriptionData.professionalId': team, 'subscriptionData.isUninvited': missing }, [],
    )
    let size = await sizeOf(database, ofTeam, team)
    for (const { _id } of [{ _id: team }, ...trainers, ...clients]) size += await sizeOf(database, ofPerson, _id)
    limits.forget(fullTeam(team))
    if (size > roomFor(clients.length)) limits.add(fullTeam(team, untilNextNight))
  }
}

export const storageJobs = {
  measureTeams: { at: '20 4 * * *', catchUpHours: 24, run: (services) => measure(services, () => true) },
  /** Those that were full may have made room. */
  measureFullTeams: {
    at: '*/5 * * * *',
    run: (services) => measure(services, (team) => services.limits.isUsed(fullTeam(team))),
  },
} satisfies Record<string, Job>
