/** What people press next, and toasts keep clear of. A bar of a screen's own says so by the class `clear-of-toasts`. */
const needed = [
  '#footerMobileId',
  '.btn-floating',
  '.modal-footer',
  '.form-actions',
  'form .btn-primary',
  '.pagination',
  '.clear-of-toasts',
].join()

const gap = 8

/** How far the toasts at the window's lower edge have to rise so as to cover none of it. */
export function clearance(edge: HTMLElement): number {
  const toasts = [...edge.querySelectorAll('.toast')].map((toast) => toast.getBoundingClientRect())
  const boxes = [...document.querySelectorAll(needed)]
    .filter((element) => !element.closest('[inert]'))
    .map((element) => element.getBoundingClientRect())
    .filter((box) => box.top > innerHeight / 3)
    .filter((box) => toasts.some(({ left, right }) => left < box.right && box.left < right))
    .sort((a, b) => b.bottom - a.bottom)

  const resting = edge.offsetTop + edge.offsetHeight
  let bottom = resting
  for (const box of boxes) if (box.top - gap < bottom && box.bottom > bottom - edge.offsetHeight) bottom = box.top - gap
  return resting - bottom
}
