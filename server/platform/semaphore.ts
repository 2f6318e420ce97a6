/** Lets so many pieces of work run at once. The others begin in the order of asking, as places come free. */
export class Semaphore {
  private readonly waiting: (() => void)[] = []
  private readonly waitingLast: (() => void)[] = []

  constructor(private free: number) {}

  /** What `isLast` begins when nobody else waits. */
  async run<R>(work: () => Promise<R>, isLast = false): Promise<R> {
    if (this.free) this.free--
    else await new Promise<void>((begin) => (isLast ? this.waitingLast : this.waiting).push(begin))
    try {
      return await work()
    } finally {
      const next = this.waiting.shift() ?? this.waitingLast.shift()
      if (next) next()
      else this.free++
    }
  }
}
