/** Background work that no answer waits for, mails above all. The server waits for it when it closes. */
export class Background {
  private readonly running = new Set<Promise<unknown>>()

  /** `work` has to handle its own errors. */
  add(work: Promise<unknown>): void {
    const run = work.finally(() => this.running.delete(run))
    this.running.add(run)
  }

  /** Work may add more while it runs. */
  async finish(): Promise<void> {
    while (this.running.size) await Promise.all(this.running)
  }
}
