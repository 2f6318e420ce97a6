import { ref } from 'vue'

/** Whether the page is talking with its server. */
export const online = ref(false)
