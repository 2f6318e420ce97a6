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

export const serverAnswers = (): Promise<boolean> =>
  fetch('/', { method: 'HEAD', cache: 'no-store' }).then(({ ok }) => ok, () => false)

/** The network lets pages through, but not the connection on which they live: some at work refuse WebSockets. */
export const isBarred = ref(false)
watch(isCutOff, (isOff, _, onCleanup) => {
  isBarred.value = false
  if (!isOff) return
  // After an outage pages come through at once, and the connection with its next try, which may be 12 seconds away.
  let trial = setTimeout(() => void serverAnswers().then((answers) => {
    if (answers && isCutOff.value) trial = setTimeout(() => (isBarred.value = true), 15_000)
  }), 5000)
  onCleanup(() => clearTimeout(trial))
})
