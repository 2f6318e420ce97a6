import type { Outcome, Refused } from './once'

/** People read it only where the page has given up waiting. */
const early: Refused = {
  refused: 'Un cambio anterior sigue pendiente. Vuelve a intentarlo en un momento.',
  isPassing: true,
}
/** No page has so many calls under way. */
const mostKept = 1000

/**
 * A page's changes take effect in the order in which it has sent them, also while the database is away, or a limit
 * reached: what is refused for that keeps its place, and all that follow are refused until it has come again, or the
 * page has given it up.
 */
export class Places {
  private readonly kept = new Set<number>()

  async run(id: number, change: () => Promise<Outcome>): Promise<Outcome> {
    this.giveUp(id)
    const isEarly = [...this.kept].some((earlier) => earlier < id)
    const outcome = isEarly ? early : await change()
    const comesAgain = 'refused' in outcome && outcome.isPassing && !outcome.isFault
    if (comesAgain && this.kept.size < mostKept) this.kept.add(id)
    return outcome
  }

  giveUp(id: number): void {
    this.kept.delete(id)
  }
}
