import { computed, type Ref, ref, watchPostEffect } from 'vue'

const step = 40

/**
 * Returns the newest checks for a table, and more as its end scrolls near: years of checks are thousands of cells.
 * `headings` is the element that has a child for each check.
 */
export function useRenderedChecks<Check>(checks: () => Check[], headings: Readonly<Ref<HTMLElement | null>>) {
  const count = ref(step)
  const drawn = computed(() => checks().slice(0, count.value))

  watchPostEffect((onCleanup) => {
    if (drawn.value.length === checks().length) return
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) count.value += step
    })
    for (const heading of [...headings.value?.children ?? []].slice(-step / 2)) observer.observe(heading)
    onCleanup(() => observer.disconnect())
  })

  return drawn
}
