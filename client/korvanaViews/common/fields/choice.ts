import { computed, ref, type WritableComputedRef } from 'vue'

/** Returns the value of a select box: the first choice until somebody chooses another, or if that one disappears. */
export function useChoice(choices: () => readonly string[]): WritableComputedRef<string | undefined> {
  const made = ref<string>()
  return computed({
    get: () => (made.value !== undefined && choices().includes(made.value) ? made.value : choices()[0]),
    set: (choice) => (made.value = choice),
  })
}
