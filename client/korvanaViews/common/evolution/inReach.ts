import { computed, type Ref, ref, watchPostEffect } from 'vue'

const step = 40

/**
 * Years of checks are thousands of cells: a table draws the newest, and more as its end comes near. `headings` is
 * the element that has a child for each check.
 */
export function useChecksInReach<Check>(checks: () => Check[], headings: Readonly<Ref<HTMLElement | null>>) {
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
