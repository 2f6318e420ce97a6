import { type Ref, ref, watch } from 'vue'

/** For Enter in a picker's search: picks the first of what it finds, once the server has answered. */
export function useFirstFound<Item>(
  keyword: Ref<string>,
  ready: Readonly<Ref<boolean>>,
  found: Readonly<Ref<readonly Item[]>>,
  pick: (item: Item) => void,
): () => void {
  const isMeant = ref(false)
  watch(keyword, () => (isMeant.value = false), { flush: 'sync' })
  watch(() => isMeant.value && ready.value, (now) => {
    if (!now) return
    isMeant.value = false
    const [first] = found.value
    if (first) pick(first)
  })
  return () => (isMeant.value = keyword.value.trim() !== '')
}
