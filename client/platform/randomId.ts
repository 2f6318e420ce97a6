/** Returns a random id that is long enough to be unique. */
export const randomId = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(18)), (byte) => (byte % 36).toString(36)).join('')
