import { ref } from 'vue'

/** Delays scripts that a visitor does not need until he agrees. His choice lasts as long as the cookie policy says. */

const name = 'cookie_notice_accepted'
const threeMonths = 90 * 24 * 3600
const choice = () => new RegExp(`(?:^|; )${name}=(yes|no)`).exec(document.cookie)?.[1]

export const hasAgreed = () => choice() === 'yes'

const waiting: (() => void)[] = []
export const isAsking = ref(false)
/** True if this document has something that needs consent. */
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
  // A script that has been loaded can only be removed by a reload.
  else if (wasAgreed) location.reload()
}
