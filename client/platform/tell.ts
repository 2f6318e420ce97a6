import { ref, watch } from 'vue'

/**
 * The texts that screen readers are reading, for `AppAnnouncer`. They are removed again, since browsers report all live
 * regions of the page once more whenever a dialog closes.
 */
export const told = ref<string[]>([])
let timer: ReturnType<typeof setTimeout> | undefined

/** Makes screen readers read a text, once. */
export function tell(text = ''): void {
  told.value.push(text)
  clearTimeout(timer)
  timer = setTimeout(() => (told.value = []), 5000)
}

/** Tells screen readers that something takes longer than a second. What is quicker is told by its result. */
export const tellWhile = (isUnderWay: () => boolean | undefined, text: string) =>
  watch(isUnderWay, (isWaiting, _, onCleanup) => {
    if (!isWaiting) return
    const wait = setTimeout(tell, 1000, text)
    onCleanup(() => clearTimeout(wait))
  })
