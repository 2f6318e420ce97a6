export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** Prints a figure as `name: value`. */
export const tell = (name: string, value: number, unit = '') =>
  console.log(`${name}: ${value.toFixed(Math.abs(value) < 10 ? 2 : 0)}${unit}`)

/** Returns the milliseconds that `act` takes. */
export async function timeOf(act: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await act()
  return performance.now() - start
}

/** Returns the median of several measurements, taken one after the other. */
export async function medianOf(times: number, measure: () => Promise<number>): Promise<number> {
  const values = []
  for (let turn = 0; turn < times; turn++) values.push(await measure())
  return median(values)
}

/** Returns the longest wait of somebody else's small writes during the work, in milliseconds. */
export async function longestWaitDuring(work: () => Promise<unknown>, save: () => Promise<unknown>): Promise<number> {
  const state = { isOver: false, longest: 0 }
  const working = work().finally(() => (state.isOver = true))
  for (let last = performance.now(); !state.isOver;) {
    await save()
    const saved = performance.now()
    state.longest = Math.max(state.longest, saved - last)
    last = saved
  }
  await working
  return state.longest
}
