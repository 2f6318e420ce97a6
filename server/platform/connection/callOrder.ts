import { longestHold } from '@/both/platform/protocol'
import type { Outcome } from '../once'

/** Refused calls that are remembered. No page has so many pending ones. */
const mostKept = 1000

/**
 * Keeps a page's changes in the order in which they were sent, even if the database is away or a limit is reached for a
 * moment. A call that is refused for that keeps its place: all later ones are refused for the same reason, until the
 * page has repeated it or given it up.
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
