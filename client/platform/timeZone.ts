import { ref } from 'vue'
import { eachMinute } from './eachMinute'

const readZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** The device's time zone. It may change while the page is open, and all times on the page are then rendered again. */
export const timeZone = ref(readZone())

export const followTimeZone = (): void => eachMinute(() => (timeZone.value = readZone()))
