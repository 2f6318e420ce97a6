/** Calls `use` with `localStorage`. Returns nothing if the browser refuses that, or has no space left. */
export const withStorage = <Result>(use: (storage: Storage) => Result): Result | undefined =>
  within(() => use(localStorage))

/** Like `withStorage`, for `sessionStorage`, which ends with its tab. */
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

/** Returns a text that `writeStored` has stored, or nothing if the browser has refused to store it. */
export const readStored = (name: string): string | undefined =>
  withStorage((storage) => storage.getItem(name)) ?? undefined
export const writeStored = (name: string, text: string): void => withStorage((storage) => storage.setItem(name, text))
