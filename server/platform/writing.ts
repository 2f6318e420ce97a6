import type { Caller } from '@/both/caller'
import { limit, type Limits } from './limits'
import type { Writing } from './transaction'

/**
 * What every call that writes counts on, so that no method can leave it out. On the busiest day of 40 coaches with
 * 2,000 clients each of these people writes some megabytes an hour, and all together one to three gigabytes.
 */

const mega = 1024 * 1024
const calls = limit('calls that write', {
  most: 600, per: 'minute', reason: 'Has hecho demasiados cambios seguidos.',
})
const ofPerson = limit('written by a person', {
  most: 300 * mega, per: 'hour', reason: 'Has guardado demasiado en poco tiempo.',
})
const ofTeam = limit('written by a team', {
  most: 10_000 * mega, per: 'day', reason: 'Tu equipo ha guardado demasiado en un día.',
})

/** Counts what one call writes. It is refused before its first commit or not at all. The address is for visitors. */
export function writingBy(limits: Limits, caller: Caller, address: string): Writing {
  const person = 'accountId' in caller ? caller.accountId : address
  const team = 'teamId' in caller ? caller.teamId : address
  let hasBegun = false
  return (characters) => {
    const amounts = [ofPerson(person, characters), ofTeam(team, characters)]
    if (hasBegun) limits.add(...amounts)
    else limits.count(calls(person), ...amounts)
    hasBegun = true
  }
}
