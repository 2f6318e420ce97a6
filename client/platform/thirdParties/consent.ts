import { ref } from 'vue'

/** What nobody needs to use the page waits until he has agreed to it. The choice lasts as the cookie policy says. */

const name = 'cookie_notice_accepted'
const threeMonths = 90 * 24 * 3600
const choice = () => new RegExp(`(?:^|; )${name}=(yes|no)`).exec(document.cookie)?.[1]

export const hasAgreed = () => choice() === 'yes'

const waiting: (() => void)[] = []
export const isAsking = ref(false)
/** Whether this document has anything to choose about. */
export const hasChoice = ref(false)

export function onceAgreed(load: () => void): void {
  hasChoice.value = true
  if (hasAgreed()) return load()
  waiting.push(load)
  if (!choice()) isAsking.value = true
}

export function choose(isAgreed: boolean): void {
  const wasAgreed = hasAgreed()
  document.cookie = `${name}=${isAgreed ? 'yes' : 'no'}; Path=/; Max-Age=${threeMonths}; SameSite=Lax`
  isAsking.value = false
  if (isAgreed) for (const load of waiting.splice(0)) load()
  // What has been loaded stays for as long as the document does.
  else if (wasAgreed) location.reload()
}
