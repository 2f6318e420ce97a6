/**
 * A timeout for the browser's database, which may never answer: the page then works without. It is 5 seconds at first,
 * and 1 second after a failure, so that the page still opens. It is counted in intervals, since a busy page skips most
 * of them: answers that have come meanwhile are handled first.
 */
const interval = 100
const usualIntervals = 50
let intervals = usualIntervals

export async function withTimeout<Result>(work: Promise<Result>): Promise<Result> {
  let timer: ReturnType<typeof setInterval> | undefined
  const tooLate = new Promise<never>((_, reject) => {
    let intervalsLeft = intervals
    timer = setInterval(() => {
      if (--intervalsLeft) return
      intervals = 10
      reject(new Error('It does not answer'))
    }, interval)
  })
  return Promise.race([work, tooLate]).finally(() => clearInterval(timer))
}

export const resetTimeout = (): void => void (intervals = usualIntervals)
