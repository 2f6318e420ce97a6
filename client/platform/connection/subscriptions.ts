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
  /** There is something to draw, if only from an earlier visit. */
  ready: Readonly<Ref<boolean>>
  /**
   * The server has said so. Whatever concludes that something is gone, fills a form, marks as read or leads elsewhere
   * goes by this.
   */
  isCurrent: Readonly<Ref<boolean>>
}

interface Shared extends Answers {
  isCurrent: Ref<boolean>
  /** Why the server does not give it. */
  refusal: Ref<string>
  users: number
  close(): void
}

/**
 * Screens that want the same share one subscription, and the next screen finds it still there: without a connection
 * nothing else could bring what a screen has shown.
 */
const shared = shallowReactive(new Map<string, Shared>())
/** Who soon turns back waits for nothing. No screen may count on that: in a browser that is driven it shows. */
const linger = navigator.webdriver ? 0 : 3000

/**
 * Why a screen that still loads will not open: nothing is on its way any more but what the server has refused. Another
 * screen's refused list thus concerns nobody.
 */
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
    setTimeout(() => void connection.sign().then(() => {
      if (held.users || shared.get(key) !== held) return
      shared.delete(key)
      held.close()
    }), linger)
  }
  return { ready, isCurrent, release }
}

/**
 * Subscribes a publication until the component (or effect scope) that asks for it ends. Arguments given as a function
 * are followed: a change renews the subscription, and what it gave stays until the new documents are there. Nothing
 * is subscribed while the function gives nothing.
 */
export function subscribe<N extends PublicationName>(
  name: N,
  // Not inferred from: so that a list written here is taken for the arguments that it is.
  args?: NoInfer<Input<N> | (() => Input<N> | undefined)>,
): Answers & { stop(): void } {
  const wanted = typeof args === 'function' ? (args as () => Input<N> | undefined) : () => args ?? []
  /** The subscription in use, after those that it replaces as soon as it is ready. */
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
      // Another screen may have it already.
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
