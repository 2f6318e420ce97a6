import { ref, watch } from 'vue'

/**
 * What is being read aloud, for `AppAnnouncer`. It goes again: whenever a dialog closes, browsers tell screen readers
 * anew of all live regions on the page behind.
 */
export const told = ref<string[]>([])
let timer: ReturnType<typeof setTimeout> | undefined

/** Reads it aloud, once. */
export function tell(text = ''): void {
  told.value.push(text)
  clearTimeout(timer)
  timer = setTimeout(() => (told.value = []), 5000)
}

/** For whoever does not see that something is under way. What is quick is told by its outcome. */
export const tellWhile = (isUnderWay: () => boolean | undefined, text: string) =>
  watch(isUnderWay, (isWaiting, _, onCleanup) => {
    if (!isWaiting) return
    const wait = setTimeout(tell, 1000, text)
    onCleanup(() => clearTimeout(wait))
  })
