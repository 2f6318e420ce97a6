import type { Caller } from '@/both/caller'
import { limit, type Limits } from './limits'

/**
 * What every call counts on, so that no method can leave it out: all that stores, mails, rings or asks an outside
 * service. On the busiest day of 40 coaches with 2,000 clients each of these people writes some megabytes an hour, and
 * all together one to three gigabytes.
 */

const mega = 1024 * 1024

const writingCalls = limit('calls that write', {
  most: 600, per: 'minute', reason: 'Has hecho demasiados cambios seguidos.',
})
const writtenByPerson = limit('written by a person', {
  most: 300 * mega, per: 'hour', reason: 'Has guardado demasiado en poco tiempo.',
})
const writtenByTeam = limit('written by a team', {
  most: 10_000 * mega, per: 'day', reason: 'Tu equipo ha guardado demasiado en un día.',
})
const mailsOfTeam = limit('mails of a team', {
  most: 10_000, per: 'day', reason: 'Tu equipo ha enviado demasiados correos en un día.',
})
const questions = limit('questions to a service', {
  most: 120, per: 'minute', reason: 'Has hecho demasiadas consultas seguidas.',
})
/** What `storage.ts` finds at night. */
export const fullTeam = limit('teams that are full', {
  most: 1, per: 'day', reason: 'Tu equipo ha llenado el espacio que tiene en Korvana. Escríbenos para ampliarlo.',
})
/** Of a burst only the first ring a phone. */
export const rings = limit('notices of one sender to a person', {
  most: 5, per: 'minute', reason: 'Demasiados avisos.',
})

/** Counts what one call uses. Each of these refuses what is too much. */
export interface Usage {
  /** Before each commit. After the first one nothing is refused any more. */
  write(characters: number): void
  mail(): void
  ask(service: string): void
}

/** The address stands for a visitor. */
export function usageOf(limits: Limits, caller: Caller, address: string): Usage {
  const person = 'accountId' in caller ? caller.accountId : address
  const team = 'teamId' in caller ? caller.teamId : address
  let hasWritten = false
  return {
    write(characters) {
      const amounts = [writtenByPerson(person, characters), writtenByTeam(team, characters)]
      if (hasWritten) limits.add(...amounts)
      else {
        limits.check(fullTeam(team))
        limits.count(writingCalls(person), ...amounts)
      }
      hasWritten = true
    },
    mail: () => void limits.count(mailsOfTeam(team)),
    ask: (service) => void limits.count(questions(`${service} ${person}`)),
  }
}
