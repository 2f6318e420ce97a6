import { watch } from 'vue'

/** Settles as soon as the condition holds. */
export const until = (condition: () => boolean): Promise<void> => new Promise((resolve) => {
  if (condition()) resolve()
  else watch(condition, () => resolve(), { once: true })
})
