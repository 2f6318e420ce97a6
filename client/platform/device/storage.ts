/** A browser may refuse its storage or have it full: the page then works on without. */
export const withStorage = <Result>(use: (storage: Storage) => Result): Result | undefined =>
  within(() => use(localStorage))

/** What goes with its tab. */
export const withTabStorage = <Result>(use: (storage: Storage) => Result): Result | undefined =>
  within(() => use(sessionStorage))

export const serviceWorkers = () => within(() => navigator.serviceWorker)

function within<Result>(use: () => Result): Result | undefined {
  try {
    return use()
  } catch (error) {
    console.warn('The browser\'s storage has failed', error)
    return undefined
  }
}

/** A text that the browser has not taken lasts as long as the page. */
export const readStored = (name: string): string | undefined =>
  withStorage((storage) => storage.getItem(name)) ?? undefined
export const writeStored = (name: string, text: string): void => withStorage((storage) => storage.setItem(name, text))
