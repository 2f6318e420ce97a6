import { AsyncLocalStorage } from 'node:async_hooks'

/**
 * Finds code that waits for something else inside a transaction: on the embedded database, everybody would wait with
 * it. Only tests check this, since following each call costs time.
 */

let running: AsyncLocalStorage<{ readonly isOpen: boolean }> | undefined

/** Throws inside a transaction. To be called before anything that is slow, or that needs the database for itself. */
export function expectNoTransaction(what: string): void {
  if (running?.getStore()?.isOpen) throw new Error(`${what} inside a transaction: commit first`)
}

export const watched = <R>(session: { readonly isOpen: boolean }, work: () => R): R =>
  running ? running.run(session, work) : work()

/** Turns the check on: `expectNoTransaction` and `fetch` now throw inside a transaction. */
export function forbidWaitingInside(): void {
  if (running) return
  running = new AsyncLocalStorage()
  const { fetch } = globalThis
  globalThis.fetch = async (...request) => {
    expectNoTransaction('fetch')
    return fetch(...request)
  }
}
