import { computed, readonly, ref } from 'vue'
import { now } from '@/collections/types'
import { wholeDay } from './days'

/** The device's clock, to the minute: pages stay open for days. */
const clock = ref(now())
const readClock = () => (clock.value = now())
setInterval(readClock, 60_000)
document.addEventListener('visibilitychange', readClock)

export const currentTime = readonly(clock)
/** The device's midnight of today. */
export const today = computed(() => wholeDay(clock.value).start)
