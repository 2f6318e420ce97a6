import { ref, watch } from 'vue'

/** Whether the page is talking with its server. */
export const online = ref(false)

/** False once the browser has said that it is offline: the connection will not be back in a moment. */
export const hasNetwork = ref(true)

/** The connection has been missing for so long that a sign of loading would be a lie. */
export const isCutOff = ref(false)
watch([online, hasNetwork], ([isOnline, mayComeBack], _, onCleanup) => {
  if (isOnline) return void (isCutOff.value = false)
  const patience = setTimeout(() => (isCutOff.value = true), mayComeBack ? 3000 : 0)
  onCleanup(() => clearTimeout(patience))
}, { immediate: true })
