/**
 * Shifts the clock of a program or a page by the first of `shifts`, in milliseconds. Every two seconds the next one
 * applies, and the last one stays. Timers are not affected. Pages receive this function as text, so it uses nothing
 * else of this file.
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
