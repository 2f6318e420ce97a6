/** Numbers from 0 to 1, for one seed always the same. */
export function dice(state: number): () => number {
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

/**
 * What the stand-ins of the tests do by chance: another thing in each run, and the same again in one with its seed.
 * Each has a name, so that a file by itself finds the ground on which it has failed among all.
 */
export function luckOf(name: string): () => number {
  const letters = [...`${process.env.TEST_SEED} ${name}`]
  return dice(letters.reduce((sum, letter) => Math.imul(sum ^ letter.charCodeAt(0), 16_777_619), 7))
}
