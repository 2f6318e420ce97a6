import { Refusal } from '@/both/platform/caller'
import { longestOfVisitor } from '@/both/platform/protocol'
import { limit, type Limits } from './limits'
import { hasStoodStill } from './standstill'

/** What somebody has sent before decides what is taken from him now, before anything is made of it. */

const reason = 'Has enviado demasiados datos que no son válidos.'
/** Our own pages never send any. */
const invalidOfPerson = limit('invalid data of a person', { most: 100, per: 'hour', reason })
const invalidOfAddress = limit('invalid data of an address', { most: 1000, per: 'hour', reason })
/** So many bytes count as one more: they take time to read. */
const worthOneMore = 16 * 1024

export class Conduct {
  private who: string[] = []
  private invalid: ReturnType<typeof invalidOfPerson>[] = []
  private hasStoodStill = false

  constructor(private readonly limits: Limits, private readonly address: string) {
    this.signedIn(undefined)
  }

  signedIn(account: string | undefined): void {
    this.who = account ? [this.address, account] : [this.address]
    this.invalid = [invalidOfPerson(account ?? this.address, 0), invalidOfAddress(this.address, 0)]
    this.hasStoodStill = hasStoodStill(this.limits, this.who)
  }

  noteInvalid(bytes: number): void {
    this.limits.add(...this.invalid.map((use) => ({ ...use, amount: 1 + bytes / worthOneMore })))
  }

  /** Refuses what is not even to be looked at. */
  check(name: string, bytes: number): void {
    this.limits.check(...this.invalid)
    if (!this.hasStoodStill) return
    if (bytes < longestOfVisitor && !hasStoodStill(this.limits, this.who, name)) return
    throw new Refusal('Una petición como esta ha detenido Korvana. Vuelve a intentarlo mañana.')
  }
}
