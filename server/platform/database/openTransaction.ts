import { AsyncLocalStorage } from 'node:async_hooks'

/**
 * Nothing inside a transaction waits for anything outside it: on the embedded database everybody else would wait too.
 * Following each call to find that out costs time, so only tests do.
 */

let running: AsyncLocalStorage<{ readonly isOpen: boolean }> | undefined

/** To be called by whatever is slow, or needs the database for itself, before it begins. */
export function expectNoTransaction(what: string): void {
  if (running?.getStore()?.isOpen) throw new Error(`${what} inside a transaction: commit first`)
}

export const watched = <R>(session: { readonly isOpen: boolean }, work: () => R): R =>
  running ? running.run(session, work) : work()

/** From now on `expectNoTransaction` and `fetch` fail inside a transaction. */
export function forbidWaitingInside(): void {
  if (running) return
  running = new AsyncLocalStorage()
  const { fetch } = globalThis
  globalThis.fetch = async (...request) => {
    expectNoTransaction('fetch')
    return fetch(...request)
  }
}
