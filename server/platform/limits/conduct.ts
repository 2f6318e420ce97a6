import { Refusal } from '@/both/platform/caller'
import { limit, type Limits } from './limits'
import { hasStoodStill } from './watchdog'

/** What somebody has sent before decides what is taken from him now, before anything is made of it. */

/** Bytes, which our own pages never send. Who is signed in answers for himself, and not for all at his address. */
const invalidData = limit('invalid data', {
  most: 1600 * 1024, per: 'hour', reason: 'Has enviado demasiados datos que no son válidos.',
})
/** To refuse so little takes as long as to read it; and whoever signs in sends less, whatever his neighbours do. */
const small = 4096

export class Conduct {
  /** The account; the address stands for a visitor. */
  private person = ''
  private hasStoodStill = false

  constructor(private readonly limits: Limits, private readonly address: string) {
    this.signedIn(undefined)
  }

  signedIn(account: string | undefined): void {
    this.person = account ?? this.address
    this.hasStoodStill = hasStoodStill(this.limits, this.person)
  }

  noteInvalid(bytes: number): void {
    if (bytes > small) this.limits.add(invalidData(this.person, bytes))
  }

  /** Refuses what is not even to be looked at. */
  check(name: string, bytes: number): void {
    if (bytes > small) this.limits.check(invalidData(this.person, 0))
    if (!this.hasStoodStill || !hasStoodStill(this.limits, this.person, name)) return
    throw new Refusal('Una petición como esta ha detenido Korvana. Vuelve a intentarlo mañana.')
  }
}
