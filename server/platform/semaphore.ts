/** Of those who wait, the `first` begin before all others, and the `last` when nobody else waits. */
export type Turn = 'first' | 'usual' | 'last'

/** Lets so many pieces of work run at once. The others begin in the order of asking, as places come free. */
export class Semaphore {
  private readonly waiting: Record<Turn, (() => void)[]> = { first: [], usual: [], last: [] }

  constructor(private free: number) {}

  async run<R>(work: () => Promise<R>, turn: Turn = 'usual'): Promise<R> {
    if (this.free) this.free--
    else await new Promise<void>((begin) => this.waiting[turn].push(begin))
    try {
      return await work()
    } finally {
      const { first, usual, last } = this.waiting
      const next = first.shift() ?? usual.shift() ?? last.shift()
      if (next) next()
      else this.free++
    }
  }
}
