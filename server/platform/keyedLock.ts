/** A mutex for each key: work with the same key runs one after the other, in the order of its requests. */
export class KeyedLock {
  private readonly last = new Map<string, Promise<void>>()

  get isIdle(): boolean {
    return !this.last.size
  }

  /** Resolves when all earlier holders of these keys have finished. The returned function releases the keys. */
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
