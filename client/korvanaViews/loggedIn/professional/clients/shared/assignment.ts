import { trainersOf, useTrainer } from '@/client/korvanaViews/common/people/trainerContext'
import { tellWithoutMail } from '@/client/korvanaViews/common/people/unmailed'
import { busyCall } from '@/client/platform/connection/calls'

/** Hands clients to a trainer of the team. Tells whether he hears of it by mail: who does not has to be told. */
export async function assignTo(trainerId: string, clientIds: string[]): Promise<boolean> {
  const answer = await busyCall('assignClientToCollaborator', trainerId, clientIds)
  const isOwn = trainerId === useTrainer().own.value?._id
  if (answer && !answer.isMailed && !isOwn) tellWithoutMail(trainersOf([trainerId]))
  return !!answer?.isMailed
}
