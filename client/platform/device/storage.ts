/** A browser may refuse its storage or have it full: the page then works on without. */
export function withStorage<Result>(use: (storage: Storage) => Result): Result | undefined {
  try {
    return use(localStorage)
  } catch (error) {
    console.warn('The browser\'s storage has failed', error)
    return undefined
  }
}
