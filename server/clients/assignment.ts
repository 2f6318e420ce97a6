import { z } from 'zod'
import { teamOf } from '@/both/people'
import { Refusal } from '@/both/platform/caller'
import { changeClients } from '@/both/rights'
import type { Client } from '@/collections/clients'
import { id } from '@/server/platform/arguments'
import { type Context, method } from '@/server/platform/declare'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { assignedLetter } from './letters'
import { changeClient } from './shared/change'

/** The owner of a team says which of its trainers look after which clients. */

const setTrainers = (context: Context<'owner'>, clientId: string, change: (trainerIds: string[]) => string[]) =>
  changeClient(context, clientId, ({ subscriptionData }) => {
    subscriptionData.collaboratorId = change(subscriptionData.collaboratorId ?? [])
  })

const chosenClients = z.array(id).min(1).max(10_000)

export const assignmentMethods = {
  assignClientToCollaborator: method('owner', [id, chosenClients], async (context, trainerId, clientIds) => {
    const { db, caller } = context
    const clients = await changeClients(context, clientIds, ({ subscriptionData }) => {
      subscriptionData.collaboratorId = [...new Set([...(subscriptionData.collaboratorId ?? []), trainerId])]
    })
    // He is not removed from the team before this is stored.
    await context.lock(`trainer ${trainerId}`)
    const trainer = await db.professionals.get(trainerId)
    if (!trainer || teamOf(trainer) !== caller.teamId) throw new Refusal('Este entrenador no es de tu equipo.')
    if (trainerId !== caller.trainerId) context.afterAnswer(() => tellTrainer(context, trainer.personalData, clients))
  }),

  /** Takes one trainer off a client. */
  deassignPt: method('owner', [id, id], async (context, trainerId, clientId) => {
    await setTrainers(context, clientId, (trainerIds) => trainerIds.filter((each) => each !== trainerId))
  }),

  /** Takes all trainers off a client, who then awaits assignment. */
  desassign: method('owner', [id], async (context, clientId) => {
    await setTrainers(context, clientId, () => [])
  }),
}

async function tellTrainer(
  context: Context<'owner'>,
  { email, name = '' }: { email: string; name?: string },
  clients: readonly Client[],
): Promise<void> {
  const brand = await brandOfTeam(context, context.caller.teamId)
  const people = clients.map(({ personalData }) => personalData)
  await context.mail.send({
    to: email,
    ...assignedLetter(brand, name, people, `${brand.address}/clientes`),
  })
}
