/** Lets so many pieces of work run at once. The others begin in the order of asking, as places come free. */
export class Places {
  private readonly waiting: (() => void)[] = []

  constructor(private free: number) {}

  async run<R>(work: () => Promise<R>): Promise<R> {
    if (this.free) this.free--
    else await new Promise<void>((begin) => this.waiting.push(begin))
    try {
      return await work()
    } finally {
      const next = this.waiting.shift()
      if (next) next()
      else this.free++
    }
  }
}
