import { ref, type ShallowRef } from 'vue'

/** A track that scrolls sideways through its children, each as wide as itself. After the last comes the first. */
export function useSlides(track: Readonly<ShallowRef<HTMLElement | null>>) {
  const shown = ref(0)

  function show(position: number): void {
    if (!track.value) return
    const { childElementCount: count, clientWidth } = track.value
    track.value.scrollTo({ left: ((position + count) % count) * clientWidth })
  }

  function scrolled(): void {
    if (track.value) shown.value = Math.round(track.value.scrollLeft / track.value.clientWidth)
  }

  return { shown, show, scrolled }
}
