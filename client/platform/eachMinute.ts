/** Reads what changes by itself while a page stays open, and at once when somebody comes back to it. */
export function eachMinute(read: () => void): void {
  setInterval(read, 60_000)
  document.addEventListener('visibilitychange', read)
}
