/**
 * A timeout: what takes longer never ends. The page then works on without, and above all it opens: after a silence it
 * waits little for the next answer. It counts in beats, of which a busy page misses most: what was answered meanwhile
 * comes first.
 */
const beat = 100
const usualPatience = 50
let patience = usualPatience

export async function withTimeout<Result>(work: Promise<Result>): Promise<Result> {
  let timer: ReturnType<typeof setInterval> | undefined
  const tooLate = new Promise<never>((_, reject) => {
    let beatsLeft = patience
    timer = setInterval(() => {
      if (--beatsLeft) return
      patience = 10
      reject(new Error('It does not answer'))
    }, beat)
  })
  return Promise.race([work, tooLate]).finally(() => clearInterval(timer))
}

export const endSilence = (): void => void (patience = usualPatience)
