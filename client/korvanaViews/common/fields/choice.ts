import { computed, ref, type WritableComputedRef } from 'vue'

/** What a select box holds: the first choice until another is made, and again once that one is gone. */
export function useChoice(choices: () => readonly string[]): WritableComputedRef<string | undefined> {
  const made = ref<string>()
  return computed({
    get: () => (made.value !== undefined && choices().includes(made.value) ? made.value : choices()[0]),
    set: (choice) => (made.value = choice),
  })
}
