/** A browser may refuse its storage or have it full: the page then works on without. */
export function withStorage<Result>(use: (storage: Storage) => Result): Result | undefined {
  try {
    return use(localStorage)
  } catch (error) {
    console.warn('The browser\'s storage has failed', error)
    return undefined
  }
}

/** A text that the browser has not taken lasts as long as the page. */
export const readStored = (name: string): string | undefined =>
  withStorage((storage) => storage.getItem(name)) ?? undefined
export const writeStored = (name: string, text: string): void => withStorage((storage) => storage.setItem(name, text))
