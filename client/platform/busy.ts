import { computed, ref } from 'vue'

const pendingCalls = ref(0)
const overlay = ref(false)

/** Whether the page is blocked; `AppBusy` shows it. */
export const isBusy = computed(() => overlay.value || pendingCalls.value > 0)

/** Blocks the page until the call is answered: `await busy(call('saveWorkout', workout))`. */
export async function busy<Answer>(call: Promise<Answer>): Promise<Answer> {
  pendingCalls.value++
  try {
    return await call
  } finally {
    pendingCalls.value--
  }
}

/** Blocks the page where no single call tells the end, as while signing out. */
export function showOverlay(): void {
  overlay.value = true
}

export function hideOverlay(): void {
  overlay.value = false
}
