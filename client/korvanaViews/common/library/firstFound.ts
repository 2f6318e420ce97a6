import { effectScope, type Ref, shallowRef, watch } from 'vue'
import { plain } from '@/client/platform/device/plain'
import { toast } from '@/client/platform/dialogs/toasts'
import { until } from '@/client/platform/until'

interface Finding<Item> {
  ready: Readonly<Ref<boolean>>
  found: Readonly<Ref<readonly Item[]>>
}

/**
 * Returns the handler for Enter in a picker's search, which picks the first result once the server has answered. Each
 * press has a search of its own, so that it is not lost if somebody types on, and the results are picked in the order
 * of the presses.
 */
export function useFirstFound<Search extends { keyword: string }, Item>(
  search: Readonly<Ref<Search>>,
  find: (search: Readonly<Ref<Search>>) => Finding<Item>,
  pick: (item: Item) => void,
): () => void {
  let last = Promise.resolve()
  /** The pending search for the current text. Until it ends, further presses of Enter are ignored. */
  let awaited: Search | undefined
  watch(() => search.value.keyword, () => (awaited = undefined), { flush: 'sync' })

  async function pickFirst(meant: Search, before: Promise<void>): Promise<void> {
    // Detached from the component: a picker that closes with the first result still has to pick the others.
    const scope = effectScope(true)
    const { ready, found } = scope.run(() => find(shallowRef(meant)))!
    await Promise.all([until(() => ready.value), before])
    const [first] = found.value
    scope.stop()
    if (first) pick(first)
    // Only if somebody has typed on. Otherwise the list itself says that nothing was found.
    else if (awaited !== meant) toast(`No se ha encontrado «${meant.keyword.trim()}».`)
    if (awaited === meant) awaited = undefined
  }

  return () => {
    if (awaited || !search.value.keyword.trim()) return
    awaited = plain(search.value)
    last = pickFirst(awaited, last)
  }
}
