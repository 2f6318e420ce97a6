import { ref } from 'vue'
import { eachMinute } from './eachMinute'

const readZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** The device's own. On a journey the page stays open, and each time that it shows is written anew. */
export const timeZone = ref(readZone())

export const followTimeZone = (): void => eachMinute(() => (timeZone.value = readZone()))
