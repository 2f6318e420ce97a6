import { effectScope, type Ref, shallowRef, watch } from 'vue'
import { plain } from '@/client/platform/device/plain'
import { toast } from '@/client/platform/dialogs/toasts'
import { until } from '@/client/platform/until'

interface Finding<Item> {
  ready: Readonly<Ref<boolean>>
  found: Readonly<Ref<readonly Item[]>>
}

/**
 * For Enter in a picker's search: picks the first of what it finds, once the server has answered. Each has a search of
 * its own, so whoever types on meanwhile loses none, and they come in the order in which they were confirmed.
 */
export function useFirstFound<Search extends { keyword: string }, Item>(
  search: Readonly<Ref<Search>>,
  find: (search: Readonly<Ref<Search>>) => Finding<Item>,
  pick: (item: Item) => void,
): () => void {
  let last = Promise.resolve()
  /** What is looked for by the text that stands there: impatience adds nothing twice. */
  let awaited: Search | undefined
  watch(() => search.value.keyword, () => (awaited = undefined), { flush: 'sync' })

  async function pickFirst(meant: Search, before: Promise<void>): Promise<void> {
    // A picker that closes with the first of them still owes the others.
    const scope = effectScope(true)
    const { ready, found } = scope.run(() => find(shallowRef(meant)))!
    await Promise.all([until(() => ready.value), before])
    const [first] = found.value
    scope.stop()
    if (first) pick(first)
    // Else the list says so.
    else if (awaited !== meant) toast(`No se ha encontrado «${meant.keyword.trim()}».`)
    if (awaited === meant) awaited = undefined
  }

  return () => {
    if (awaited || !search.value.keyword.trim()) return
    awaited = plain(search.value)
    last = pickFirst(awaited, last)
  }
}
