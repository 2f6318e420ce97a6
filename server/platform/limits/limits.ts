import { Refusal } from '@/both/platform/caller'
import type { Database } from '../database/engines/database'
import { inGroups } from '../groups'
import { report } from '../report'
import { hashToken } from '../tokens'

/**
 * Rate limits: how often somebody may do something. An area declares one beside its method, and counts in a line:
 * `limits.count(newLeads(connection.address))`. Limits are so high that honest use never reaches them.
 */

const periods = { minute: 60_000, hour: 3_600_000, day: 86_400_000 }

interface Rule {
  /** The size of a token bucket: the uses that are allowed at once. They come back evenly over the period. */
  most: number
  per: keyof typeof periods
  /** The first sentence of the refusal, which says what happened. The time to try again follows. */
  reason: string
}

interface Use {
  name: string
  rule: Rule
  key: string
  amount: number
}

/** Declares a limit. Each `who` is counted separately: an IP address, an account, a team, a recipient. */
export const limit = (name: string, rule: Rule) => (who: string, amount = 1): Use =>
  ({ name, rule, key: hashToken(`${name} ${who}`), amount })

/** The refusal by a limit. The call itself may be fine, and succeed after `wait` milliseconds. */
export class TooOften extends Refusal {
  constructor(reason: string, readonly wait: number) {
    super(reason)
  }
}

type Booking = [key: string, milliseconds: number]

const channel = 'korvana_limits'
const bookingsInPayload = 100

/** The counts of all limits, in memory. A failed call stays counted, and a restart forgets everything. */
export class Limits {
  /** When all uses of a key will have come back, by `performance.now()`, since the time of day may be set back. */
  private readonly restored = new Map<string, number>()
  private readonly timers = [setInterval(() => this.sweep(), periods.minute).unref()]
  /** Milliseconds that were added for each key since the other processes were notified. */
  private readonly untold = new Map<string, number>()
  private isShared = false

  /** `factor` multiplies every limit. */
  constructor(private readonly factor: number) {}

  /** Counts all these uses, or throws if one is too many. Returns a function that takes them back. */
  count(...uses: Use[]): () => void {
    this.check(...uses)
    this.add(...uses)
    return () => uses.forEach((use) => this.book([use.key, -this.cost(use)]))
  }

  /** Counts uses that can no longer be refused. */
  add(...uses: Use[]): void {
    for (const use of uses) this.book([use.key, this.cost(use)])
  }

  /** Throws like `count`, but counts nothing. */
  check(...uses: Use[]): void {
    const longest = this.tooMany(uses)
    if (longest) throw new TooOften(`${longest.reason} Vuelve a intentarlo en ${span(longest.wait)}.`, longest.wait)
  }

  /** Like `count`, but returns false instead of throwing, for what is left out silently. */
  admits(...uses: Use[]): boolean {
    if (this.tooMany(uses)) return false
    this.add(...uses)
    return true
  }

  /** True if one of these has been used, and has not come back yet. */
  isUsed(...uses: Use[]): boolean {
    return uses.some(({ key }) => this.owed(key) > 0)
  }

  forget(...uses: Use[]): void {
    for (const { key } of uses) if (this.owed(key)) this.book([key, -this.owed(key)])
  }

  /** Shares the counts with the other processes on the database, ten times a second. */
  async share(database: Database, processName: string): Promise<void> {
    await database.listen(channel, (payload) => {
      if (!payload) return
      const [origin, bookings] = JSON.parse(payload) as [string, Booking[]]
      if (origin !== processName) for (const booking of bookings) this.apply(booking)
    })
    this.isShared = true
    const tell = () => {
      if (!this.untold.size) return
      const payloads = inGroups([...this.untold], bookingsInPayload).map((some) => JSON.stringify([processName, some]))
      this.untold.clear()
      database.notify(channel, payloads).catch((error: unknown) => report('Límites', error))
    }
    this.timers.push(setInterval(tell, 100).unref())
  }

  close(): void {
    for (const timer of this.timers) clearInterval(timer)
  }

  /** Returns the use with the longest wait, if one is too many. */
  private tooMany(uses: Use[]) {
    let longest: { reason: string; wait: number } | undefined
    for (const use of uses) {
      const wait = Math.round(this.owed(use.key) + this.cost(use) - periods[use.rule.per])
      if (wait > (longest?.wait ?? 0)) longest = { reason: use.rule.reason, wait }
    }
    return longest
  }

  /** Returns the milliseconds until a use has come back. */
  private cost({ amount, rule: { most, per } }: Use): number {
    return (amount * periods[per]) / (most * this.factor)
  }

  private owed(key: string): number {
    return Math.max((this.restored.get(key) ?? 0) - performance.now(), 0)
  }

  private book(booking: Booking): void {
    this.apply(booking)
    const [key, milliseconds] = booking
    if (this.isShared) this.untold.set(key, (this.untold.get(key) ?? 0) + milliseconds)
  }

  private apply([key, milliseconds]: Booking): void {
    this.restored.set(key, Math.max(this.restored.get(key) ?? 0, performance.now()) + milliseconds)
  }

  private sweep(): void {
    for (const key of this.restored.keys()) if (!this.owed(key)) this.restored.delete(key)
  }
}

function span(milliseconds: number): string {
  const minutes = Math.ceil(milliseconds / periods.minute)
  if (minutes === 1) return 'un minuto'
  return minutes < 120 ? `${minutes} minutos` : `${Math.ceil(minutes / 60)} horas`
}
