import { onMounted, onScopeDispose, type Ref, ref } from 'vue'

const nearEnough = 40

/** Keeps a list scrolled to its end while it grows or gets less room, unless the person has scrolled up. */
export function useStayAtEnd(list: Readonly<Ref<HTMLElement | null>>) {
  const isAtEnd = ref(true)
  let lastTop = 0

  function toEnd(): void {
    isAtEnd.value = true
    list.value?.scrollTo({ top: list.value.scrollHeight, behavior: 'instant' })
  }

  /** Called on scrolling. Only moving up leaves the end: the list may grow before a scroll to its end is reported. */
  function scrolled(): void {
    if (!list.value) return
    const { scrollTop, scrollHeight, clientHeight } = list.value
    if (scrollHeight - scrollTop - clientHeight < nearEnough) isAtEnd.value = true
    else if (scrollTop < lastTop) isAtEnd.value = false
    lastTop = scrollTop
  }

  const sizes = new ResizeObserver(() => isAtEnd.value && toEnd())
  onMounted(() => {
    if (!list.value) return
    for (const element of [list.value, ...list.value.children]) sizes.observe(element)
    list.value.addEventListener('scroll', scrolled, { passive: true })
  })
  onScopeDispose(() => sizes.disconnect())

  return { isAtEnd, toEnd }
}
