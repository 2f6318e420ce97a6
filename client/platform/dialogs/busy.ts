import { computed, ref } from 'vue'

const pending = ref(0)

/** Whether the page is blocked; `AppBusy` shows it. */
export const isBusy = computed(() => pending.value > 0)

/** Blocks the page until the call is answered: `await busy(call('saveWorkout', workout))`. */
export async function busy<Answer>(call: Promise<Answer>): Promise<Answer> {
  pending.value++
  try {
    return await call
  } finally {
    pending.value--
  }
}
