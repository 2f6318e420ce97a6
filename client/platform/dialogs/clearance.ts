import { type Ref, ref, watchPostEffect } from 'vue'

/**
 * Elements that toasts and notes at the lower edge must not cover: those that people press next, and low sheets as a
 * whole. A screen marks its own bars with the class `clear-of-toasts`. A note has it too, so that toasts stay above it.
 */
const needed = [
  '#footerMobileId',
  '.btn-floating',
  '.modal-content',
  '.modal-footer',
  '.form-actions',
  'form .btn-primary',
  '.pagination',
  '.clear-of-toasts',
].join()

const gap = 8

/** Returns how many pixels the notices at the lower edge have to rise to cover none of the `needed` elements. */
function clearance(edge: HTMLElement): number {
  const toasts = [...edge.querySelectorAll('.toast')]
  const places = (toasts.length ? toasts : [edge]).map((notice) => notice.getBoundingClientRect())
  const boxes = [...document.querySelectorAll(needed)]
    .filter((element) => !element.closest('[inert]') && !edge.contains(element))
    .map((element) => element.getBoundingClientRect())
    .filter((box) => box.top > innerHeight / 3)
    .filter((box) => places.some(({ left, right }) => left < box.right && box.left < right))
    .sort((a, b) => b.bottom - a.bottom)

  const resting = edge.offsetTop + edge.offsetHeight
  let bottom = resting
  for (const box of boxes) if (box.top - gap < bottom && box.bottom > bottom - edge.offsetHeight) bottom = box.top - gap
  return resting - bottom
}

/**
 * Returns `clearance` as a CSS length. It is measured again while there is an `edge`, since dialogs open and pages
 * scroll under a notice.
 */
export function useClearance(edge: () => HTMLElement | null | undefined): Ref<string> {
  const lift = ref('0px')
  watchPostEffect((onCleanup) => {
    const element = edge()
    if (!element) return
    const keepClear = () => (lift.value = `${clearance(element)}px`)
    keepClear()
    const timer = setInterval(keepClear, 200)
    onCleanup(() => clearInterval(timer))
  })
  return lift
}
