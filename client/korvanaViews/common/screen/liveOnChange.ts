import { type Ref, ref, watch } from 'vue'

/**
 * For the `aria-live` of a text: it is read aloud as it changes. What is live all the time is read again whenever it
 * comes into reach, as with each dialog that closes.
 */
export function liveOnChange(text: () => unknown): Ref<'polite' | 'off'> {
  const live = ref<'polite' | 'off'>('off')
  watch(text, (_, __, onCleanup) => {
    live.value = 'polite'
    const timer = setTimeout(() => (live.value = 'off'), 5000)
    onCleanup(() => clearTimeout(timer))
  })
  return live
}
