/**
 * Sets the clock of a program or of a page every few seconds to the next of these times beside the right one, in
 * milliseconds, and leaves it at the last. Timers go on. It goes to pages as text, and so uses nothing of this file.
 */
export function setClock(shifts: readonly number[]): void {
  const { now } = Date
  const [...left] = shifts
  setInterval(() => left.length > 1 && left.shift(), 2000)
  Date.now = () => now() + left[0]!
  globalThis.Date = new Proxy(Date, {
    construct: (Real, given, target) => Reflect.construct(Real, given.length ? given : [Real.now()], target) as Date,
  })
}
