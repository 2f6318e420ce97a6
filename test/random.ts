/** Returns a generator of numbers from 0 to 1. The same seed gives the same numbers. */
export function seededRandom(state: number): () => number {
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

/**
 * Returns the random numbers for one of the tests' stand-ins. They differ in each run, and repeat with the same
 * `TEST_SEED`. Each stand-in has its own name, so that a file that has failed among others meets the same numbers
 * alone.
 */
export function randomOf(name: string): () => number {
  const letters = [...`${process.env.TEST_SEED} ${name}`]
  return seededRandom(letters.reduce((sum, letter) => Math.imul(sum ^ letter.charCodeAt(0), 16_777_619), 7))
}
