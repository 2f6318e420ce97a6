import { storedName } from '@/both/people'
import { from, missing, not, oneOf, present, type Selector } from '@/both/platform/selector'
import type { CalEvent } from '@/collections/calEvents'
import type { Client } from '@/collections/clients'
import type { Compliance } from '@/collections/people'
import type { Professional } from '@/collections/professionals'
import { fieldSql, pickSql, SqlText, unpacked } from '@/server/platform/database/documents/sql'
import type { Services } from '@/server/platform/services'

/** Queries about all clients of a team. The database calculates their results, however many clients there are. */

const ofTeam = (teamId: string): Selector<Client> => ({ 'subscriptionData.professionalId': teamId })

/** Clients with a running plan. They take the places that a trainer offers. */
const paying: Selector<Client> = {
  'subscriptionData.archived': missing,
  'subscriptionData.status': oneOf(['active', 'trialing', 'past_due']),
}
const guests: Selector<Client> = { 'subscriptionData.archived': missing, 'subscriptionData.status': 'activeGuest' }
/** Guests who take a place. Unconfirmed ones whom no trainer has accepted may be invented, and take none. */
const seatedGuests: Selector<Client> = {
  ...guests, anyOf: [{ 'personalData.isEmailUnconfirmed': missing }, { 'subscriptionData.isUninvited': missing }],
}
const seated: Selector<Client> = { anyOf: [paying, seatedGuests] }

/** SQL for the elements of a list, one a row. */
const elements = (path: string) => `jsonb_array_elements_text(coalesce(nullif(${fieldSql(path)}, 'null'), '[]'))`

type Counts = NonNullable<Professional['calculatedClients']>

/** Returns how many clients each trainer of the team has, and their average compliance. */
export async function figuresOfTeam({ database }: Pick<Services, 'database'>, teamId: string) {
  const sql = new SqlText()
  const count = (some: Selector<Client>) => `count(*) FILTER (WHERE ${sql.where(some)})`
  const mean = (span: keyof Compliance) =>
    `coalesce(round(avg((${fieldSql(`subscriptionData.compliance.${span}`)} #>> '{}')::numeric)), 100)`
  const rows = await database.query<{ trainer: string; counts: Counts; compliance: Compliance }>(
    `SELECT trainer,
      jsonb_build_object('activeClientsPay', ${count(paying)}, 'activeClientsGuest', ${count(guests)}) AS counts,
      jsonb_build_object('day', ${mean('day')}, 'week', ${mean('week')}, 'month', ${mean('month')}) AS compliance
    FROM ${unpacked('clients', sql.where(ofTeam(teamId)), [])},
      ${elements('subscriptionData.collaboratorId')} AS trainer
    WHERE ${sql.where({ anyOf: [paying, guests] })}
    GROUP BY trainer`,
    sql.values,
  )
  return new Map(rows.map((row) => [row.trainer, row]))
}

/** Places reserved for people who are just paying to join or to return. */
const heldPlaces = ({ db }: Pick<Services, 'db'>, teamId: string): Promise<number> =>
  db.orders.count({ teamId, state: 'open', anyOf: [{ newcomer: present }, { isReturning: true }] })

/** Counts the team's places that are taken. */
export const teamCounts = async ({ db }: Pick<Services, 'db'>, teamId: string) => ({
  heldPlaces: await heldPlaces({ db }, teamId),
  activeClientsPay: await db.clients.count({ ...ofTeam(teamId), ...paying }),
  activeClientsGuest: await db.clients.count({ ...ofTeam(teamId), ...seatedGuests }),
})

export const holdsPlace = async ({ db }: Pick<Services, 'db'>, clientId: string): Promise<boolean> =>
  (await db.clients.count({ _id: clientId, ...seated })) > 0

export async function hasFreePlace({ db }: Pick<Services, 'db'>, owner: Professional): Promise<boolean> {
  const places = owner.paymentsData?.maxActiveClients ?? -1
  if (places < 0) return true
  // Reserved places are counted first, so that somebody who finishes paying meanwhile is not missed.
  const held = await heldPlaces({ db }, owner._id)
  return held + (await db.clients.count({ ...ofTeam(owner._id), ...seated })) < places
}

/** Updates the list of tags that the team's clients have. */
export async function gatherClientTags(
  { db, database }: Pick<Services, 'db' | 'database'>,
  teamId: string,
): Promise<void> {
  // Locks the owner's record, so that the second of two simultaneous calls sees the tags of the first.
  await db.professionals.update(teamId, () => {})
  const sql = new SqlText()
  const rows = await database.query<{ tag: string }>(
    `SELECT DISTINCT tag FROM ${unpacked('clients', sql.where(ofTeam(teamId)), [])}, ${elements('tags')} AS tag`,
    sql.values,
  )
  await db.professionals.update(teamId, (owner) => {
    owner.clientTags = rows.map(({ tag }) => tag).sort()
  })
}

const idleFields = ['imgId', 'personalData.name', 'personalData.surname', 'subscriptionData.plan_name']

/**
 * Returns the clients for whom nothing is planned, by name. Tasks are dated at midnight in the client's time zone. The
 * longest day has 25 hours, so today's tasks are among those since `yesterday` in any zone.
 */
export async function withoutTasks(
  { database }: Pick<Services, 'database'>,
  clients: Selector<Client>,
): Promise<Client[]> {
  const yesterday = new Date(Date.now() - 25 * 3_600_000).toISOString()
  const sql = new SqlText()
  const upcoming: Selector<CalEvent> = { date: from(yesterday), removed: not(true), type: not('registerActivity') }
  const idle = `${sql.where(clients)} AND NOT EXISTS (
    SELECT FROM "calEvents" WHERE ${fieldSql('clientId')} = to_jsonb(clients.id) AND ${sql.where(upcoming)}
  )`
  const rows = await database.query<{ client: Client }>(
    `SELECT ${pickSql(sql, idleFields)} AS client FROM ${unpacked('clients', idle, [])}`,
    sql.values,
  )
  return rows.map(({ client }) => client).sort((one, other) => storedName(one).localeCompare(storedName(other), 'es'))
}
