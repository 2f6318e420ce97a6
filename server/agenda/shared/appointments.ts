import { isBookable } from '@/both/agenda/booking'
import { containingAny, from, not, oneOf } from '@/both/platform/selector'
import { now } from '@/collections/types'
import { inGroups } from '@/server/platform/groups'
import { outboxWork } from '@/server/platform/outbox'
import type { TransactionContext } from '@/server/platform/transaction'
import { changeSession } from './sessions'

interface Appointments {
  sessionIds: string[]
  teamId: string
  trainerId: string
}

const changeOwner = outboxWork('appointments', async (given, { sessionIds, teamId, trainerId }: Appointments) => {
  const context = { ...given, caller: { teamId } }
  for (const { _id } of await given.db.liveSessions.find({ _id: oneOf(sessionIds), removed: not(true) }, [])) {
    await changeSession(context, _id, (session) => void (session.owner = trainerId))
  }
})

/** Sessions per transaction, so that others get their turn in between. */
const atOnce = 10

/**
 * Hands over the coming one-to-one sessions that a former trainer has planned with these clients to `trainerId`, who
 * would not see them otherwise. Sessions of the owner stay, since an owner sees all.
 */
export async function handOverSessions(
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
  await changeOwner(context, groups.map((sessionIds) => ({ sessionIds, teamId, trainerId })))
}
