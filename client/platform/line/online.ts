import { ref } from 'vue'

/** Whether the page is talking with its server. */
export const online = ref(false)

/** False once the browser has said that it is offline: the line will not be back in a moment. */
export const hasNetwork = ref(true)
