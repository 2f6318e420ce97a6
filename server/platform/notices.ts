import { isAlive } from './logins'
import type { Operations } from './services'

/** Sends a notice to the phones of the account; who taps it lands on the route. */
export const NtfGeneric: Operations['NtfGeneric'] = async ({ db, push }, accountId, _sender, heading, text, route) => {
  const account = await db.accounts.get(accountId)
  const players = new Set(account?.logins.filter(isAlive).flatMap(({ player }) => player ?? []))
  if (players.size) push.send([...players], { heading, text, route })
}
