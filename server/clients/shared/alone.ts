import type { TransactionContext } from '@/server/platform/transaction'
import { changeOfMany } from './changeMany'

const takeOver = changeOfMany('clients of who works alone', ({ subscriptionData }, ownerId: string) => {
  if (!subscriptionData.collaboratorId?.length) subscriptionData.collaboratorId = [ownerId]
})

/** Assigns all clients without a trainer to an owner who works alone, since there is nobody else. */
export async function takeOverIfAlone(context: TransactionContext, ownerId: string): Promise<void> {
  const { clients, professionals } = context.db
  if (await professionals.count({ 'subscriptionData.teamProfessional': ownerId })) return
  const all = await clients.find({ 'subscriptionData.professionalId': ownerId }, ['subscriptionData.collaboratorId'])
  const waiting = all.filter(({ subscriptionData }) => !subscriptionData.collaboratorId?.length)
  await takeOver(context, waiting.map(({ _id }) => _id), ownerId)
}
