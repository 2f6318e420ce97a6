import { Refusal } from '@/both/platform/caller'
import { limit, type Limits } from './limits'
import { hasHung } from './watchdog'

/** Refuses messages before they are parsed, because of what the same person has sent before. */

/** Bytes of invalid messages, which our own pages never send. They count for the account, or a visitor's address. */
const invalidData = limit('invalid data', {
  most: 1600 * 1024, per: 'hour', reason: 'Has enviado demasiados datos que no son válidos.',
})
/**
 * Bytes. Smaller messages are always read, since refusing them takes as long. So everybody can sign in, whatever others
 * at the same address have sent.
 */
const small = 4096

export class Conduct {
  /** The account, or the address of a visitor. */
  private person = ''
  private hasHung = false

  constructor(private readonly limits: Limits, private readonly address: string) {
    this.signedIn(undefined)
  }

  signedIn(account: string | undefined): void {
    this.person = account ?? this.address
    this.hasHung = hasHung(this.limits, this.person)
  }

  noteInvalid(bytes: number): void {
    if (bytes > small) this.limits.add(invalidData(this.person, bytes))
  }

  /** Throws a refusal for a message that must not even be parsed. */
  check(name: string, bytes: number): void {
    if (bytes > small) this.limits.check(invalidData(this.person, 0))
    if (!this.hasHung || !hasHung(this.limits, this.person, name)) return
    throw new Refusal('Una petición como esta ha detenido Korvana. Vuelve a intentarlo mañana.')
  }
}
