import { ref, watch } from 'vue'

/**
 * The texts that screen readers are reading, for `AppAnnouncer`. They are removed again, since browsers report all live
 * regions of the page once more whenever a dialog closes.
 */
export const announced = ref<string[]>([])
let timer: ReturnType<typeof setTimeout> | undefined

/** Makes screen readers read a text, once. */
export function announce(text = ''): void {
  announced.value.push(text)
  clearTimeout(timer)
  timer = setTimeout(() => (announced.value = []), 5000)
}

/** Tells screen readers that something takes longer than a second. If it is quicker, they only read its result. */
export const announceWhile = (isUnderWay: () => boolean | undefined, text: string) =>
  watch(isUnderWay, (isWaiting, _, onCleanup) => {
    if (!isWaiting) return
    const wait = setTimeout(announce, 1000, text)
    onCleanup(() => clearTimeout(wait))
  })
