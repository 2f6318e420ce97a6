/**
 * Sets the clock of a program or of a page, every few seconds and without end, to the next of these times beside the
 * right one, in milliseconds. Timers go on. It goes to pages as text, and so uses nothing of this file.
 */
export function setClock(shifts: readonly number[]): void {
  const { now } = Date
  let turn = 0
  setInterval(() => turn++, 2000)
  Date.now = () => now() + shifts[turn % shifts.length]!
  globalThis.Date = new Proxy(Date, {
    construct: (Real, given, target) => Reflect.construct(Real, given.length ? given : [Real.now()], target) as Date,
  })
}
