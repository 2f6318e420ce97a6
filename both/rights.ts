import type { Client } from '@/collections/clients'
import { markAccepted } from './people'
import { Refusal, type Trainee, type Trainer } from './platform/caller'
import { containing, type Selector } from './platform/selector'
import type { Store } from './platform/store'

/**
 * Selects the clients to whom the caller has access, for reading and writing alike: owners to all clients of their
 * team, collaborators to those assigned to them, and clients to themselves.
 */
export function reachable(caller: Trainer | Trainee): Selector<Client> {
  if (caller.kind === 'client') return { _id: caller.clientId }
  const ofTeam: Selector<Client> = { 'subscriptionData.professionalId': caller.teamId }
  return caller.role === 'professional'
    ? ofTeam
    : { ...ofTeam, 'subscriptionData.collaboratorId': containing(caller.trainerId) }
}

export function reaches(caller: Trainer | Trainee, client: Pick<Client, '_id' | 'subscriptionData'>): boolean {
  if (caller.kind === 'client') return client._id === caller.clientId
  const { professionalId, collaboratorId = [] } = client.subscriptionData
  return professionalId === caller.teamId
    && (caller.role === 'professional' || collaboratorId.includes(caller.trainerId))
}

/** Returns the client, or refuses if the caller has no access. */
export async function clientOf(db: Store, caller: Trainer | Trainee, clientId: string): Promise<Client> {
  const client = await db.clients.get(clientId)
  if (!client || !reaches(caller, client)) throw new Refusal('No tienes acceso a este cliente.')
  return client
}

export const outOfReach = () => new Refusal('No tienes acceso a todos estos clientes.')

/** Changes all these clients, or none if the caller has no access to one of them. */
export async function changeClients(
  { db, caller }: { db: Store; caller: Trainer | Trainee },
  clientIds: readonly string[],
  change: (client: Client) => void,
): Promise<readonly Client[]> {
  const chosen = [...new Set(clientIds)]
  const changed = await db.clients.updateEach(chosen, (client) => {
    if (!reaches(caller, client)) throw outOfReach()
    change(client)
    if (caller.kind === 'trainer') markAccepted(client)
  })
  if (changed.length < chosen.length) throw outOfReach()
  return changed
}
