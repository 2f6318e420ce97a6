/** The order in which waiting work begins: `first` before all others, and `last` when nobody else waits. */
export type Priority = 'first' | 'usual' | 'later' | 'last'

/** A queue. An array removes the first of thousands slowly, so here they are skipped, and removed together later. */
export class Queue<T> {
  private waiting: T[] = []
  private gone = 0

  get first(): T | undefined {
    return this.waiting[this.gone]
  }

  join(last: T): void {
    this.waiting.push(last)
  }

  next(): T | undefined {
    const next = this.first
    if (next === undefined) return undefined
    this.gone++
    if (this.gone * 2 > this.waiting.length) {
      this.waiting = this.waiting.slice(this.gone)
      this.gone = 0
    }
    return next
  }
}

/** Runs a limited number of tasks at once. The others begin in the order of their requests, as places become free. */
export class Semaphore {
  private readonly waiting: Partial<Record<Priority, Queue<() => void>>> = {}
  private free: number

  constructor(private readonly places: number) {
    this.free = places
  }

  get isIdle(): boolean {
    return this.free === this.places
  }

  async run<R>(work: () => Promise<R>, priority: Priority = 'usual'): Promise<R> {
    if (this.free) this.free--
    else await new Promise<void>((begin) => (this.waiting[priority] ??= new Queue()).join(begin))
    try {
      return await work()
    } finally {
      const { first, usual, later, last } = this.waiting
      const next = first?.next() ?? usual?.next() ?? later?.next() ?? last?.next()
      if (next) next()
      else this.free++
    }
  }
}

export class KeyedSemaphore {
  private readonly semaphores = new Map<string, Semaphore>()

  constructor(private readonly places: number) {}

  async run<R>(key: string, work: () => Promise<R>): Promise<R> {
    const semaphore = this.semaphores.get(key) ?? new Semaphore(this.places)
    this.semaphores.set(key, semaphore)
    try {
      return await semaphore.run(work)
    } finally {
      if (semaphore.isIdle && this.semaphores.get(key) === semaphore) this.semaphores.delete(key)
    }
  }
}
