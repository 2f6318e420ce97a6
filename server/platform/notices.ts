import { limit } from './limits'
import { isAlive } from './logins'
import type { Operations } from './services'

const rings = limit('notices of one sender to a person', { most: 5, per: 'minute', reason: 'Demasiados avisos.' })

/** Sends a notice to the phones of the account; who taps it lands on the route. Of a burst only the first ones ring. */
export const NtfGeneric: Operations['NtfGeneric'] = async (services, accountId, sender, heading, text, route) => {
  const account = await services.db.accounts.get(accountId)
  const players = new Set(account?.logins.filter(isAlive).flatMap(({ player }) => player ?? []))
  if (!players.size || !services.limits.admits(rings(`${accountId} ${sender}`))) return
  services.push.send([...players], { heading, text, route })
}
