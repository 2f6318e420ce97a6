import { type Ref, ref, watch } from 'vue'

/**
 * Returns the `aria-live` of a text that is to be read aloud when it changes. A text that is always live would be read
 * again whenever it becomes reachable, as after each dialog that closes.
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
