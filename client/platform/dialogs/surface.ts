import type { ShallowRef } from 'vue'
import { tabStops } from './focus'

/**
 * Gives dialogs and alerts their common behaviour: a press outside the content closes them, and the focus is trapped
 * inside. `beside` is for the element that covers the page, `first` and `last` for a `span` at either end of it.
 */
export function useSurface(content: Readonly<ShallowRef<HTMLElement | null>>, dismiss: () => void) {
  const stops = () => (content.value ? tabStops(content.value) : [])
  /** Focuses without scrolling: while the content is still sliding in, the browser would scroll to its end. */
  const enter = (place = content.value) => place?.focus({ preventScroll: true })
  /** True if the mouse button went down outside the content. Dragging a selection out of it closes nothing. */
  let isPressedBeside = false

  /** Focuses the element with `autofocus`, or else the content, unless the focus is there already. */
  function takeFocus(): void {
    if (!content.value?.contains(document.activeElement)) enter(stops().find((stop) => stop.autofocus))
  }

  return {
    takeFocus,
    beside: {
      tabindex: -1,
      onFocus: () => enter(),
      onMousedown(press: MouseEvent) {
        isPressedBeside = press.target === press.currentTarget
      },
      onClick(press: MouseEvent) {
        if (isPressedBeside && press.target === press.currentTarget) dismiss()
      },
    },
    // Tab wraps around: after the last element comes the first, and the other way round.
    first: { tabindex: 0, onFocus: () => enter(stops().at(-1)) },
    last: { tabindex: 0, onFocus: () => enter(stops()[0]) },
  }
}
