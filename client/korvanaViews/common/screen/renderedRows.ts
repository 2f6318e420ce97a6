import { computed, type Ref, ref, watchPostEffect } from 'vue'

const step = 40

/**
 * Returns the first rows of a long list or table, and more as its end scrolls near: thousands at once would block the
 * page for seconds. `box` is the element that has a child for each row.
 */
export function useRenderedRows<Row>(rows: () => Row[], box: Readonly<Ref<HTMLElement | null>>) {
  const count = ref(step)
  const drawn = computed(() => rows().slice(0, count.value))

  watchPostEffect((onCleanup) => {
    if (drawn.value.length === rows().length) return
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) count.value += step
    })
    for (const row of [...box.value?.children ?? []].slice(-step / 2)) observer.observe(row)
    onCleanup(() => observer.disconnect())
  })

  return drawn
}
