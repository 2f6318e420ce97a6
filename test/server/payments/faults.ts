import { type Request, tooMany } from '@/server/demo/payments/standIn/api'
import type { Fault } from '@/server/demo/payments/standIn/standIn'

/** A random fault of the payment service: how often in a thousand requests, in which of them, and what happens. */
type FaultRule = [often: number, asked: RegExp, fault: Fault]

/** Faults that nobody notices: the service's package retries, and the card page waits while an order is pending. */
const hiddenFaults: FaultRule[] = [
  [10, /./, { when: 'before', how: 'cuts' }],
  [20, /./, { when: 'after', how: 'cuts' }],
  [20, / order /, { when: 'late', how: 'cuts' }],
  [20, / order /, { when: 'before', how: tooMany }],
]

/**
 * Matches idempotency keys without a minute in them. The service repeats a failure for the same key, and keys with the
 * minute change too late for a test.
 */
const withoutMinute = /^(?!.* (change|after) )/

/** Faults after which people are told to try again. */
const reportedFaults: FaultRule[] = [
  [10, /^POST/, { when: 'late', how: 'cuts' }],
  [10, /./, { when: 'before', how: tooMany }],
  [10, withoutMinute, { when: 'before', how: 'fails' }],
  [10, withoutMinute, { when: 'after', how: 'fails' }],
]

/**
 * Returns a rule with random faults for `setFaults` of the stand-in. They hit only requests of our server, since the
 * script on the card pages is the service's own, and each request only once.
 */
export function randomFaults(luck: () => number, isDiscreet = false) {
  const rules = isDiscreet ? hiddenFaults : [...hiddenFaults, ...reportedFaults]
  const suffered = new Set<string>()
  return ({ name, headers }: Request): Fault | undefined => {
    const asked = `${name} ${String(headers['idempotency-key'])}`
    let cast = luck() * 1000
    const [, which, fault] = rules.find(([often]) => (cast -= often) < 0) ?? []
    if (!headers['stripe-version'] || !which?.test(asked) || suffered.has(asked)) return undefined
    suffered.add(asked)
    return fault
  }
}
