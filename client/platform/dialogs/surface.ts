import type { ShallowRef } from 'vue'
import { tabStops } from './focus'

/**
 * What dialogs and alerts have in common: a press beside the content takes them away, and the focus is trapped in it.
 * `beside` is for the element that covers the page, `first` and `last` for a `span` at either end of it.
 */
export function useSurface(content: Readonly<ShallowRef<HTMLElement | null>>, dismiss: () => void) {
  const stops = () => (content.value ? tabStops(content.value) : [])
  /** Without scrolling: while the content is still on its way in, that would lead to its end. */
  const enter = (place = content.value) => place?.focus({ preventScroll: true })
  /** A selection dragged out of the content is no press. */
  let isPressedBeside = false

  /** To what is marked with `autofocus`, unless the focus is there already. */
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
    // Tab goes round: past either end it comes in at the other.
    first: { tabindex: 0, onFocus: () => enter(stops().at(-1)) },
    last: { tabindex: 0, onFocus: () => enter(stops()[0]) },
  }
}
