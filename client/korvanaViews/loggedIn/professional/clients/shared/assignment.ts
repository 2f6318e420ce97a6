import { trainersOf, useTrainer } from '@/client/korvanaViews/common/people/trainerContext'
import { tellWithoutMail } from '@/client/korvanaViews/common/people/unmailed'
import { busyCall } from '@/client/platform/connection/calls'

/** Assigns clients to a trainer of the team. Returns true if he gets a mail. A message says so if he cannot get one. */
export async function assignTo(trainerId: string, clientIds: string[]): Promise<boolean> {
  const answer = await busyCall('assignClientToCollaborator', trainerId, clientIds)
  const isOwn = trainerId === useTrainer().own.value?._id
  if (answer && !answer.isMailed && !isOwn) tellWithoutMail(trainersOf([trainerId]))
  return !!answer?.isMailed
}
