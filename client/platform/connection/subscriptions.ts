import { computed, getCurrentScope, onScopeDispose, type Ref, ref, shallowReactive, shallowRef, watch } from 'vue'
import type { Publications } from '@/server/declarations'
import type { Publication } from '@/server/platform/declare'
import { onDevice } from './feeds'
import { online } from './online'
import { applyAgain } from './optimistic'
import { connection } from './page'

type PublicationName = keyof Publications
type Input<N extends PublicationName> = Publications[N] extends Publication<infer I> ? I : never

interface Answers {
  /** True once there are documents to show, perhaps from an earlier visit. */
  ready: Readonly<Ref<boolean>>
  /**
   * True once the documents come from the server. Wait for this before you conclude that something was deleted, fill a
   * form, mark as read or navigate.
   */
  isCurrent: Readonly<Ref<boolean>>
}

interface Shared extends Answers {
  isCurrent: Ref<boolean>
  /** The reason why the server has refused the subscription, if it has. */
  refusal: Ref<string>
  users: number
  close(): void
}

/**
 * The open subscriptions. Screens that need the same one share it. It stays open while there is no connection, which
 * would be needed to load its documents again.
 */
const shared = shallowReactive(new Map<string, Shared>())
/**
 * Milliseconds that a subscription outlives its last screen, for people who soon turn back. None in automated browsers,
 * so that tests find screens that rely on this.
 */
const linger = navigator.webdriver ? 0 : 3000

/** The reason why a loading screen will not open, if all that it awaits was refused. Loaded screens ignore it. */
export const refusal = computed(() => {
  const awaited = [...shared.values()].filter(({ isCurrent }) => !isCurrent.value)
  return awaited.every((each) => each.refusal.value) ? awaited[0]?.refusal.value : undefined
})

interface Used extends Answers {
  release(): void
}

function use(name: string, args: readonly unknown[]): Used {
  const key = JSON.stringify([name, args])
  let subscription = shared.get(key)
  if (!subscription) {
    const ready = ref(false)
    const isCurrent = ref(false)
    const refusal = ref('')
    const shown = () => {
      ready.value = true
      void applyAgain()
    }
    const answered = () => {
      isCurrent.value = true
      shown()
    }
    const refused = (reason: string) => void (refusal.value = reason)
    const emptied = () => void (ready.value = isCurrent.value = false)
    const close = connection.open(name, args, answered, refused, onDevice(name, args, shown), emptied)
    shared.set(key, (subscription = { ready, isCurrent, refusal, users: 0, close }))
  }
  const { ready, isCurrent } = subscription
  if (!subscription.users && !online.value) isCurrent.value = false
  subscription.users++

  function release(): void {
    const held = shared.get(key)
    if (!held) return
    held.users--
    setTimeout(() => void connection.nextSign().then(() => {
      if (held.users || shared.get(key) !== held) return
      shared.delete(key)
      held.close()
    }), linger)
  }
  return { ready, isCurrent, release }
}

/**
 * Subscribes to a publication until the component (or effect scope) ends. Arguments that are given as a function are
 * watched: when they change, the old documents stay until the new ones are there. While the function returns
 * `undefined`, there is no subscription.
 */
export function subscribe<N extends PublicationName>(
  name: N,
  // `NoInfer`, so that a literal list is typed as the arguments of the method.
  args?: NoInfer<Input<N> | (() => Input<N> | undefined)>,
): Answers & { stop(): void } {
  const wanted = typeof args === 'function' ? (args as () => Input<N> | undefined) : () => args ?? []
  /** The subscription in use is the last. Those before it are replaced as soon as it is ready. */
  const used = shallowRef<Used[]>([])
  const ready = computed(() => used.value.at(-1)?.ready.value ?? false)
  const isCurrent = computed(() => used.value.at(-1)?.isCurrent.value ?? false)

  function keepLast(count: number): void {
    const last = count ? used.value.slice(-count) : []
    for (const subscription of used.value) if (!last.includes(subscription)) subscription.release()
    used.value = last
  }

  const stopArguments = watch(
    () => JSON.stringify(wanted()),
    (text) => {
      if (text === undefined) return keepLast(0)
      used.value = [...used.value, use(name, JSON.parse(text) as unknown[])]
      // Another screen may have loaded it already.
      if (ready.value) keepLast(1)
    },
    { immediate: true },
  )
  const stopReady = watch(ready, (now) => now && keepLast(1), { immediate: true })

  function stop(): void {
    stopArguments()
    stopReady()
    keepLast(0)
  }
  if (getCurrentScope()) onScopeDispose(stop)
  return { ready, isCurrent, stop }
}
