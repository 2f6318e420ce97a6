import { ref, watch } from 'vue'

/** True while the server answers. */
export const online = ref(false)

/** False once the browser has reported that it is offline: the connection will not be back in a moment. */
export const hasNetwork = ref(true)

/** True once the connection has been missing for so long that a loading sign would be misleading. */
export const isCutOff = ref(false)
watch([online, hasNetwork], ([isOnline, mayComeBack], _, onCleanup) => {
  if (isOnline) return void (isCutOff.value = false)
  const patience = setTimeout(() => (isCutOff.value = true), mayComeBack ? 3000 : 0)
  onCleanup(() => clearTimeout(patience))
}, { immediate: true })

export const serverAnswers = (): Promise<boolean> =>
  fetch('/', { method: 'HEAD', cache: 'no-store' }).then(({ ok }) => ok, () => false)

/** True if the network allows HTTP but no WebSockets, as some companies do. */
export const isBarred = ref(false)
watch(isCutOff, (isOff, _, onCleanup) => {
  isBarred.value = false
  if (!isOff) return
  // After an outage HTTP works at once, but the WebSocket only at its next retry, up to 12 seconds later.
  let trial = setTimeout(() => void serverAnswers().then((answers) => {
    if (answers && isCutOff.value) trial = setTimeout(() => (isBarred.value = true), 15_000)
  }), 5000)
  onCleanup(() => clearTimeout(trial))
})
