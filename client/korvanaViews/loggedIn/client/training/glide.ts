import { nextTick } from 'vue'

/** Changes a list and scrolls to one of its rows. All visible elements glide to their new places instead of jumping. */
export async function glide(list: HTMLElement, change: () => void, goal?: Element): Promise<void> {
  const elements = [...list.children, ...list.parentElement?.children ?? []].filter((each) => each !== list)
  const topOf = (element: Element) => element.getBoundingClientRect().top
  const before = elements.map(topOf)
  change()
  await nextTick()
  goal?.scrollIntoView({ behavior: 'instant' })
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  for (const [index, element] of elements.entries()) {
    const way = (before[index] ?? 0) - topOf(element)
    element.animate({ translate: [`0 ${way}px`, '0'] }, { duration: 350, easing: 'cubic-bezier(.2, .8, .2, 1)' })
  }
}
