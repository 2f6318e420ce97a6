import { isBookable } from '@/both/agenda/booking'
import { containingAny, from, not, oneOf } from '@/both/platform/selector'
import { now } from '@/collections/types'
import { inGroups } from '@/server/platform/groups'
import { owed } from '@/server/platform/owed'
import type { TransactionContext } from '@/server/platform/transaction'
import { changeSession } from './sessions'

interface Appointments {
  sessionIds: string[]
  teamId: string
  trainerId: string
}

const handOver = owed('appointments', async (given, { sessionIds, teamId, trainerId }: Appointments) => {
  const context = { ...given, caller: { teamId } }
  for (const { _id } of await given.db.liveSessions.find({ _id: oneOf(sessionIds), removed: not(true) }, [])) {
    await changeSession(context, _id, (session) => void (session.owner = trainerId))
  }
})

/** Others have their turn after so many. */
const atOnce = 10

/**
 * What a former trainer has planned for one of these clients alone goes along to who trains them now: he would not see
 * it. What the owner has planned stays hers, who sees all.
 */
export async function followClients(
  context: TransactionContext, teamId: string, trainerId: string, clientIds: string[],
): Promise<void> {
  const { clients, liveSessions } = context.db
  const coming = { team: teamId, date: from(now()), removed: not(true), participants: containingAny(clientIds) }
  const planned = await liveSessions.find(coming, ['owner', 'participants', 'public', 'tags'])
  const alone = planned.filter((session) => session.participants.length === 1 && !isBookable(session))
  const concerned = await clients.find(
    { _id: oneOf(alone.flatMap(({ participants }) => participants)) }, ['subscriptionData.collaboratorId'],
  )
  const trainers = new Map(concerned.map(({ _id, subscriptionData }) => [_id, subscriptionData.collaboratorId]))
  const left = alone.filter(({ owner, participants: [clientId = ''] }) =>
    ![teamId, trainerId, ...(trainers.get(clientId) ?? [])].includes(owner))
  const groups = inGroups(left.map(({ _id }) => _id), atOnce)
  await handOver(context, groups.map((sessionIds) => ({ sessionIds, teamId, trainerId })))
}
