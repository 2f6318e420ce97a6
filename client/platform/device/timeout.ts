/**
 * A timeout for the browser's database, which may never answer: the page then works without. It is 5 seconds at first,
 * and 1 second after a failure, so that the page still opens. It is counted in intervals, since a busy page skips most
 * of them: answers that have come meanwhile are handled first.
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
