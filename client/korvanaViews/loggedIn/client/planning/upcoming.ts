import { computed, effectScope, type Ref, ref, watch } from 'vue'
import { today as midnight } from '@/client/korvanaViews/common/calendar/today'
import { hasRole, userId } from '@/client/platform/accounts/accounts'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { todayBegins } from './agendaDays'

export const today = computed(() => todayBegins(midnight.value))

/** The account whose agenda this is; none for a trainer who has strayed here. */
export const traineeId = (): string | undefined => (hasRole('client') ? userId.value : undefined)

const hasCome = ref(false)
/** The server has brought them, not only the device. */
export const areCurrent = ref(false)
let isKept = false

/**
 * Keeps the upcoming events and the exercises of the week for as long as the page lives, so that a lost connection
 * keeps nobody from training. Tells whether they have come.
 */
export function keepUpcoming(): Readonly<Ref<boolean>> {
  if (!isKept) effectScope(true).run(follow)
  isKept = true
  return hasCome
}

function follow(): void {
  const { ready, isCurrent } = subscribe('calEvents', () => {
    const id = traineeId()
    return id ? [id, 1, today.value] : undefined
  })
  const exercises = subscribe('exercisesClient', () => {
    const id = traineeId()
    return id ? [id, today.value] : undefined
  })

  // At midnight yesterday's list stays until the new one is there.
  watch(ready, (now) => now && (hasCome.value = true), { immediate: true })
  watch(() => isCurrent.value && exercises.isCurrent.value, (now) => (areCurrent.value = now), { immediate: true })
  watch(traineeId, () => (hasCome.value = false), { flush: 'sync' })
}
