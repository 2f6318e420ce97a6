import { Refusal } from '@/both/caller'

/** Failures that are free, after which each further one doubles the wait. */
const limits = [
  { free: 5, key: (email: string, address: string) => `${email} ${address}` },
  { free: 50, key: (email: string) => email },
]
const longestWait = 15 * 60_000
const forgottenAfter = 60 * 60_000

interface Failures {
  count: number
  last: number
}

/** Slows down whoever guesses passwords. */
export class Attempts {
  private readonly failures = new Map<string, Failures>()

  /** Each attempt counts as a failure until it has succeeded: many at once are no way around the wait. */
  begin(email: string, address: string): void {
    const wait = Math.max(...limits.map(({ free, key }) => this.wait(this.failures.get(key(email, address)), free)))
    if (wait > 0) throw new Refusal(`Demasiados intentos. Espera ${Math.ceil(wait / 1000)} segundos.`)
    const now = Date.now()
    for (const { key } of limits) {
      const name = key(email, address)
      const { count } = this.failures.get(name) ?? { count: 0 }
      // The latest stand last.
      this.failures.delete(name)
      this.failures.set(name, { count: count + 1, last: now })
    }
    for (const [name, { last }] of this.failures) {
      if (now - last < forgottenAfter) break
      this.failures.delete(name)
    }
  }

  succeeded(email: string, address: string): void {
    for (const { key } of limits) this.failures.delete(key(email, address))
  }

  private wait(failures: Failures | undefined, free: number): number {
    if (!failures || failures.count < free) return 0
    return failures.last + Math.min(1000 * 2 ** (failures.count - free), longestWait) - Date.now()
  }
}
