import { type Request, tooMany } from '@/server/demo/payments/standIn/api'
import type { Trouble } from '@/server/demo/payments/standIn/standIn'

/** What the payment service does to a request now and then: how often in a thousand, to which, and what. */
type Manner = [often: number, asked: RegExp, trouble: Trouble]

/** The package asks again, and the card page waits while nobody knows how an order stands. */
const madeGood: Manner[] = [
  [10, /./, { when: 'before', how: 'cuts' }],
  [20, /./, { when: 'after', how: 'cuts' }],
  [20, / order /, { when: 'late', how: 'cuts' }],
  [20, / order /, { when: 'before', how: tooMany }],
]

/** A breakdown is remembered. With these keys, which have the minute in them, for longer than a test can wait. */
const withoutMinute = /^(?!.* (change|after) )/

/** People are told to try again. */
const told: Manner[] = [
  [10, /^POST/, { when: 'late', how: 'cuts' }],
  [10, /./, { when: 'before', how: tooMany }],
  [10, withoutMinute, { when: 'before', how: 'fails' }],
  [10, withoutMinute, { when: 'after', how: 'fails' }],
]

/**
 * For the `trouble` of its stand-in. Only what our server asks suffers, as the script on the card pages is the
 * service's own, and the same request once.
 */
export function badManners(luck: () => number, isDiscreet = false) {
  const manners = isDiscreet ? madeGood : [...madeGood, ...told]
  const suffered = new Set<string>()
  return ({ name, headers }: Request): Trouble | undefined => {
    const asked = `${name} ${String(headers['idempotency-key'])}`
    let cast = luck() * 1000
    const [, which, trouble] = manners.find(([often]) => (cast -= often) < 0) ?? []
    if (!headers['stripe-version'] || !which?.test(asked) || suffered.has(asked)) return undefined
    suffered.add(asked)
    return trouble
  }
}
