import { ref } from 'vue'

const readZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** The device's own. On a journey the page stays open, and each time that it shows is written anew. */
export const timeZone = ref(readZone())

export function followTimeZone(): void {
  const read = () => (timeZone.value = readZone())
  setInterval(read, 60_000)
  document.addEventListener('visibilitychange', read)
}
