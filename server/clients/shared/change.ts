import { markAccepted } from '@/both/people'
import { Refusal } from '@/both/platform/caller'
import { oneOf } from '@/both/platform/selector'
import { clientOf, outOfReach, reachable } from '@/both/rights'
import type { Client } from '@/collections/clients'
import type { Context } from '@/server/platform/declare'

/** Changes a client whom the caller reaches, atomically. `change` may throw a refusal, and then nothing is written. */
export async function changeClient(
  { db, caller }: Pick<Context<'member'>, 'db' | 'caller'>,
  clientId: string,
  change: (client: Client) => void,
): Promise<Client> {
  await clientOf(db, caller, clientId)
  const changed = await db.clients.update(clientId, (client) => {
    change(client)
    if (caller.kind === 'trainer') markAccepted(client)
  })
  if (!changed) throw new Refusal('Este cliente ya no existe.')
  return changed
}

/** Refuses unless the caller reaches all of these clients. Those who were deleted meanwhile do not count. */
export async function expectReach(
  { db, caller }: Pick<Context<'member'>, 'db' | 'caller'>,
  clientIds: string[],
): Promise<void> {
  const chosen = { _id: oneOf(clientIds) }
  const reached = await db.clients.count({ ...reachable(caller), ...chosen })
  const there = reached < clientIds.length ? await db.clients.count(chosen) : reached
  if (!reached || reached < there) throw outOfReach()
}
