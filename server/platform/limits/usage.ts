import type { Caller } from '@/both/platform/caller'
import type { Session } from '../database/session'
import { limit, type Limits, TooOften } from './limits'

/**
 * The limits that apply to every call, so that no method can forget them: for writes, mails, phone notices, and
 * requests to outside services. On the busiest day of 40 coaches with 2,000 clients each, every one of these people
 * writes some megabytes an hour, and all together one to three gigabytes.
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
/** Marks the teams that `quota.ts` has found full. These are measured again every five minutes. */
export const fullTeam = limit('teams that are full', {
  most: 1, per: 'day',
  reason: 'Tu equipo ha llenado su espacio en Korvana. Elimina fotos o documentos y espera cinco minutos, '
    + 'o escríbenos para ampliarlo.',
})
const lookAgain = 5 * 60_000
/** Refuses a full team everything that stores more, and nothing else. */
export function expectQuota(limits: Limits, full: ReturnType<typeof fullTeam>, hasGrown = () => true): void {
  if (limits.isUsed(full) && hasGrown()) throw new TooOften(full.rule.reason, lookAgain)
}
/** Only the first notices of a burst ring a phone. */
export const rings = limit('notices of one sender to a person', {
  most: 5, per: 'minute', reason: 'Demasiados avisos.',
})

/** Counts what a call uses. Each function throws if that is too much. */
export interface Usage {
  /** Called before each commit. Only the first one can be refused. */
  write(session: Pick<Session, 'written' | 'hasGrown'>): void
  mail(): void
  ask(service: string): void
}

/**
 * Returns the function that creates a counter for each call of this caller. Visitors are counted by their address,
 * which also stands for the team of callers without one. That includes clients whom no trainer has accepted: anybody
 * can invent a thousand of them, who would use up what the studio may write.
 */
export function usageOf(limits: Limits, caller: Caller, address: string): () => Usage {
  const person = 'accountId' in caller ? caller.accountId : address
  const isMember = caller.kind === 'trainer' || (caller.kind === 'client' && !caller.isUninvited)
  const team = isMember ? caller.teamId : address
  return () => {
    let hasWritten = false
    return {
      write(session) {
        const written = [writtenByPerson(person, session.written), writtenByTeam(team, session.written)]
        if (hasWritten) limits.add(...written)
        else {
          expectQuota(limits, fullTeam(team), () => session.hasGrown)
          limits.count(writingCalls(person), ...written)
        }
        hasWritten = true
      },
      mail: () => void limits.count(mailsOfTeam(team)),
      ask: (service) => void limits.count(questions(`${service} ${person}`)),
    }
  }
}
