/** Calls `read` each minute, and when somebody comes back to the page. For values such as the date. */
export function eachMinute(read: () => void): void {
  setInterval(read, 60_000)
  document.addEventListener('visibilitychange', read)
}
