import { z } from 'zod'
import { markAccepted, teamOf } from '@/both/people'
import { Refusal } from '@/both/platform/caller'
import { containing, oneOf } from '@/both/platform/selector'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import { handOverSessions } from '@/server/agenda/shared/appointments'
import { id } from '@/server/platform/arguments'
import { type Context, method } from '@/server/platform/declare'
import { inGroups } from '@/server/platform/groups'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { isConfirmed } from '@/server/platform/mail/recipients'
import type { TransactionContext } from '@/server/platform/transaction'
import { assignedLetter } from './letters'
import { takeOverIfAlone } from './shared/alone'
import { changeClient, expectReach } from './shared/change'
import { changeOfMany } from './shared/changeMany'

/** The owner of a team assigns clients to its trainers. */

async function setTrainers(
  context: Context<'owner'>, clientId: string, change: (trainerIds: string[]) => string[],
): Promise<void> {
  const { subscriptionData: { collaboratorId } } = await changeClient(context, clientId, ({ subscriptionData }) => {
    subscriptionData.collaboratorId = change(subscriptionData.collaboratorId ?? [])
  })
  const heir = collaboratorId?.at(-1)
  if (heir) await handOverSessions(context, context.caller.teamId, heir, [clientId])
  // The owner may work alone by now, and an open page may not know that yet.
  await takeOverIfAlone(context, context.caller.teamId)
}

const chosenClients = z.array(id).min(1).max(10_000)

interface Assignment {
  trainerId: string
  teamId: string
}

/** Returns the trainer if they belong to the team, and keeps them from being removed from it before the commit. */
async function memberOf(context: TransactionContext, { trainerId, teamId }: Assignment) {
  await context.lock(`trainer ${trainerId}`)
  const trainer = await context.db.professionals.get(trainerId)
  return trainer && teamOf(trainer) === teamId ? trainer : undefined
}

const assignMany = changeOfMany(
  'assigned clients',
  (client, { trainerId }: Assignment) => {
    const { subscriptionData } = client
    subscriptionData.collaboratorId = [...new Set([...(subscriptionData.collaboratorId ?? []), trainerId])]
    markAccepted(client)
  },
  async (context, assignment) => !!(await memberOf(context, assignment)),
)

export const assignmentMethods = {
  /** Assigns clients to a trainer. Returns whether the trainer is told by mail. */
  assignClientToCollaborator: method('owner', [id, chosenClients], async (context, trainerId, clientIds) => {
    const { caller } = context
    const chosen = [...new Set(clientIds)]
    await expectReach(context, chosen)
    const assignment = { trainerId, teamId: caller.teamId }
    const trainer = await memberOf(context, assignment)
    if (!trainer) throw new Refusal('Este entrenador no es de tu equipo.')
    const isMailed = trainerId !== caller.trainerId && await isConfirmed(context, trainer.personalData.email)
    await assignMany(context, chosen, assignment)
    await handOverSessions(context, caller.teamId, trainerId, chosen)
    if (isMailed) context.afterAnswer(() => tellTrainer(context, trainer, chosen))
    return { isMailed }
  }),

  /** Removes one trainer from a client. */
  deassignPt: method('owner', [id, id], async (context, trainerId, clientId) => {
    await setTrainers(context, clientId, (trainerIds) => trainerIds.filter((each) => each !== trainerId))
  }),

  /** Removes all trainers from a client, who then waits to be assigned. */
  desassign: method('owner', [id], async (context, clientId) => {
    await setTrainers(context, clientId, () => [])
  }),
}

async function tellTrainer(
  context: Context<'owner'>,
  { _id, personalData: { email, name = '' } }: Professional,
  clientIds: string[],
): Promise<void> {
  const people: Client['personalData'][] = []
  const his = { 'subscriptionData.collaboratorId': containing(_id) }
  // In groups, so that others get their turn in between.
  for (const group of inGroups(clientIds)) {
    const clients = await context.db.clients.find({ ...his, _id: oneOf(group) }, ['personalData'])
    people.push(...clients.map(({ personalData }) => personalData))
  }
  if (!people.length) return
  const brand = await brandOfTeam(context, context.caller.teamId)
  const place = clientIds.length === 1 ? `clientes/${clientIds[0]}/informacion` : 'clientes'
  await context.mail.send({ to: email, ...assignedLetter(brand, name, people, `${brand.address}/${place}`) })
}
