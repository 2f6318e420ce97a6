import { onBeforeUnmount, onMounted, onUpdated, reactive, type Ref } from 'vue'

/** Runs `measure` whenever the box or one of its children may have another size. */
export function onResized(box: Readonly<Ref<HTMLElement | null>>, measure: (element: HTMLElement) => void): void {
  let frame = 0
  // In the next frame: `measure` may change a size, which the callback of a ResizeObserver must not do.
  const observer = new ResizeObserver(() => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => box.value && measure(box.value))
  })

  function observe(): void {
    observer.disconnect()
    if (box.value) for (const element of [box.value, ...box.value.children]) observer.observe(element)
  }
  onMounted(observe)
  onUpdated(observe)
  onBeforeUnmount(() => observer.disconnect())
}

/** Returns whether a box that scrolls has more content before and after its visible part. */
export function useOverflow(box: Readonly<Ref<HTMLElement | null>>, axis: 'x' | 'y') {
  const more = reactive({ before: false, after: false })

  function measure(element: HTMLElement): void {
    const [passed, hidden] = axis === 'x'
      ? [element.scrollLeft, element.scrollWidth - element.clientWidth]
      : [element.scrollTop, element.scrollHeight - element.clientHeight]
    // Positions can have fractions of a pixel, sizes are rounded.
    more.before = passed > 1
    more.after = passed < hidden - 1
  }
  onResized(box, measure)
  onMounted(() => box.value?.addEventListener('scroll', () => box.value && measure(box.value), { passive: true }))
  return more
}
