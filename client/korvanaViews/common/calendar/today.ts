import { readonly, ref } from 'vue'
import { wholeDay } from './days'

/** The device's midnight of today. It follows the clock: pages stay open for days. */
const midnight = ref(wholeDay(undefined).start)
const readClock = () => (midnight.value = wholeDay(undefined).start)
setInterval(readClock, 60_000)
document.addEventListener('visibilitychange', readClock)

export const today = readonly(midnight)
