/** Work that no answer waits for, mails above all. A server that closes does wait for it. */
export class Background {
  private readonly running = new Set<Promise<unknown>>()

  /** The work tells of its failures itself. */
  add(work: Promise<unknown>): void {
    const run = work.finally(() => this.running.delete(run))
    this.running.add(run)
  }

  /** What runs may begin more. */
  async finish(): Promise<void> {
    while (this.running.size) await Promise.all(this.running)
  }
}
