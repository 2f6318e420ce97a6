import { rings } from './limits/usage'
import { isAlive } from './logins'
import type { Operations } from './services'

/** Sends a notice to the phones of an account. Tapping it opens `route`. */
export const NtfGeneric: Operations['NtfGeneric'] = async (
  services, accountId, senderId, heading, text, route, hours, isOneOfMany,
) => {
  const account = await services.db.accounts.get(accountId)
  const players = new Set(account?.logins.filter(isAlive).flatMap(({ player }) => player ?? []))
  if (!players.size || !services.limits.admits(rings(`${accountId} ${senderId}`))) return
  services.push.send([...players], { heading, text, route, hours, isOneOfMany })
}
