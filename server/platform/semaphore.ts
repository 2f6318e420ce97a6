/** Of those who wait, the `first` begin before all others, and the `last` when nobody else waits. */
export type Turn = 'first' | 'usual' | 'last'

/** A list of thousands takes long to give away its first: so its beginning is left behind, and goes now and then. */
class Line {
  private begins: (() => void)[] = []
  private gone = 0

  join(begin: () => void): void {
    this.begins.push(begin)
  }

  next(): (() => void) | undefined {
    if (this.gone === this.begins.length) return undefined
    const next = this.begins[this.gone++]
    if (this.gone * 2 > this.begins.length) {
      this.begins = this.begins.slice(this.gone)
      this.gone = 0
    }
    return next
  }
}

/** Lets so many pieces of work run at once. The others begin in the order of asking, as places come free. */
export class Semaphore {
  private readonly waiting: Partial<Record<Turn, Line>> = {}
  private free: number

  constructor(private readonly places: number) {
    this.free = places
  }

  get isIdle(): boolean {
    return this.free === this.places
  }

  async run<R>(work: () => Promise<R>, turn: Turn = 'usual'): Promise<R> {
    const turnComes = this.enter(turn)
    if (turnComes) await turnComes
    try {
      return await work()
    } finally {
      this.leave()
    }
  }

  /** For work that ends elsewhere, with `leave`. */
  enter(turn: Turn = 'usual'): Promise<void> | undefined {
    if (!this.free) return new Promise((begin) => (this.waiting[turn] ??= new Line()).join(begin))
    this.free--
    return undefined
  }

  leave(): void {
    const { first, usual, last } = this.waiting
    const next = first?.next() ?? usual?.next() ?? last?.next()
    if (next) next()
    else this.free++
  }
}
