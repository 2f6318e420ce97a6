import { z } from 'zod'
import { Refusal } from '@/both/caller'
import { teamOf } from '@/both/people'
import { reachable } from '@/both/rights'
import { oneOf } from '@/both/selector'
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
  /** All clients or none: one who is not the caller's refuses the whole call. */
  assignClientToCollaborator: method('owner', [id, chosenClients], async (context, trainerId, clientIds) => {
    const { db, caller } = context
    // He is not removed from the team meanwhile.
    await context.lock(`trainer ${trainerId}`)
    const trainer = await db.professionals.get(trainerId)
    if (!trainer || teamOf(trainer) !== caller.teamId) throw new Refusal('Este entrenador no es de tu equipo.')
    const chosen = [...new Set(clientIds)]
    if ((await db.clients.count({ ...reachable(caller), _id: oneOf(chosen) })) < chosen.length) {
      throw new Refusal('No tienes acceso a todos estos clientes.')
    }
    const clients = await Promise.all(
      chosen.map((clientId) =>
        setTrainers(context, clientId, (trainerIds) => [...new Set([...trainerIds, trainerId])])),
    )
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
  clients: Client[],
): Promise<void> {
  const brand = await brandOfTeam(context, context.caller.teamId)
  const people = clients.map(({ personalData }) => personalData)
  await context.mail.send({
    to: email,
    ...assignedLetter(brand, name, people, `${brand.address}/clientes`),
  })
}
