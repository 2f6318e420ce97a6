import { type Ref, ref, watchPostEffect } from 'vue'

/**
 * What people press next, and notices at the lower edge keep clear of, as of all of a low sheet. A bar of a screen's
 * own says so by the class `clear-of-toasts`, as does a notice that toasts rise over.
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

/** How far what lies at the window's lower edge has to rise so that its notices cover none of it. */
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

/** The same in CSS, as long as there is an edge: dialogs open and pages scroll under a notice. */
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
