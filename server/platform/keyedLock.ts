/** A mutex for each key: work that shares one runs one after the other, in the order of asking. */
export class KeyedLock {
  private readonly last = new Map<string, Promise<void>>()

  get isIdle(): boolean {
    return !this.last.size
  }

  /** Settles when all who asked earlier for one of the keys are done; the function that it gives ends the turn. */
  async acquire(keys: readonly string[]): Promise<() => void> {
    const earlier = keys.flatMap((key) => this.last.get(key) ?? [])
    let end!: () => void
    const done = new Promise<void>((resolve) => (end = resolve))
    for (const key of keys) this.last.set(key, done)
    if (earlier.length) await Promise.all(earlier)
    return () => {
      for (const key of keys) if (this.last.get(key) === done) this.last.delete(key)
      end()
    }
  }

  async run<R>(keys: readonly string[], work: () => Promise<R>): Promise<R> {
    const end = await this.acquire(keys)
    try {
      return await work()
    } finally {
      end()
    }
  }
}
