import type { Trainee, Trainer } from '@/both/platform/caller'
import { before, type Condition } from '@/both/platform/selector'
import type { PublicationContext } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

/** Whether the client is archived. The publication that asks is answered anew when that changes. */
export async function followArchived({ clientId }: Trainee, follow: PublicationContext['follow']): Promise<boolean> {
  const own = query('clients', { _id: clientId }, ['subscriptionData.archived'])
  const [client] = await follow(own)
  return !!client?.subscriptionData?.archived
}

/** A task is dated at the midnight of whoever planned it: 24 hours later its day is over. */
const day = 24 * 3_600_000

/**
 * A further condition for sessions: while a client is archived he keeps those that lie behind him, and those to come
 * wait for him.
 */
export async function followOpenDays(
  caller: Trainer | Trainee,
  follow: PublicationContext['follow'],
): Promise<{ anyOf?: { date: Condition }[] }> {
  if (caller.kind === 'trainer' || !(await followArchived(caller, follow))) return {}
  return { anyOf: [{ date: before(new Date(Date.now() - day).toISOString()) }] }
}
