/** Selects the whole text when a field gets the focus, so that typing replaces it. */
export function selectWhole({ target }: Event): void {
  if (!(target instanceof HTMLInputElement)) return
  target.select()
  // Safari removes the selection when the mouse button is released.
  const stay = (release: Event) => release.preventDefault()
  target.addEventListener('mouseup', stay, { once: true })
  target.addEventListener('mousedown', () => target.removeEventListener('mouseup', stay), { once: true })
}
