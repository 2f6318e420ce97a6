import { computed, effectScope, type Ref, ref, watch } from 'vue'
import { today as midnight } from '@/client/korvanaViews/common/calendar/today'
import { hasRole, userId } from '@/client/platform/accounts/accounts'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { todayBegins } from './agendaDays'

export const agendaStart = computed(() => todayBegins(midnight.value))

/** Returns the account whose agenda this is, or undefined for a trainer who has come here by mistake. */
export const traineeId = (): string | undefined => (hasRole('client') ? userId.value : undefined)

const hasUpcoming = ref(false)
/** True once the upcoming events have come from the server, and not only from the device. */
export const areUpcomingCurrent = ref(false)
let isKept = false

/**
 * Loads the upcoming events and the week's exercises, and keeps them while the page is open, so that a client can train
 * without a connection. The result turns true once the events are there.
 */
export function keepUpcoming(): Readonly<Ref<boolean>> {
  if (!isKept) effectScope(true).run(follow)
  isKept = true
  return hasUpcoming
}

function follow(): void {
  const { ready, isCurrent } = subscribe('calEvents', () => {
    const id = traineeId()
    return id ? [id, 1, agendaStart.value] : undefined
  })
  const exercises = subscribe('exercisesClient', () => {
    const id = traineeId()
    return id ? [id, agendaStart.value] : undefined
  })

  // At midnight yesterday's list stays until the new one has loaded.
  watch(ready, (now) => now && (hasUpcoming.value = true), { immediate: true })
  const areCurrent = () => isCurrent.value && exercises.isCurrent.value
  watch(areCurrent, (now) => (areUpcomingCurrent.value = now), { immediate: true })
  watch(traineeId, () => (hasUpcoming.value = false), { flush: 'sync' })
}
