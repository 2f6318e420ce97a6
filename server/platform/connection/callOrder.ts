import { longestHold } from '@/both/platform/protocol'
import type { Outcome } from '../once'

/** No page has so many calls under way. */
const mostKept = 1000

/**
 * A page's changes take effect in the order in which it has sent them, also while the database is away, or a limit
 * reached for a moment: what is refused for that keeps its place, and all that follow are refused for the same reason,
 * until it has come again, or the page has given it up.
 */
export class CallOrder {
  private readonly kept = new Map<number, string>()

  async run(id: number, change: () => Promise<Outcome>): Promise<Outcome> {
    this.giveUp(id)
    const [, reason] = [...this.kept].find(([earlier]) => earlier < id) ?? []
    const outcome: Outcome = reason === undefined ? await change() : { refused: reason, isPassing: true }
    const holds = 'refused' in outcome && outcome.isPassing && !outcome.isFault && (outcome.wait ?? 0) <= longestHold
    if (holds && this.kept.size < mostKept) this.kept.set(id, outcome.refused)
    return outcome
  }

  giveUp(id: number): void {
    this.kept.delete(id)
  }
}
