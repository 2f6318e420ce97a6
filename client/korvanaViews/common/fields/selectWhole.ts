/** For the `focus` of a field: what is typed next takes the place of all that stands there. */
export function selectWhole({ target }: Event): void {
  if (!(target instanceof HTMLInputElement)) return
  target.select()
  // Safari takes the selection away when the press that has led here is released.
  const stay = (release: Event) => release.preventDefault()
  target.addEventListener('mouseup', stay, { once: true })
  target.addEventListener('mousedown', () => target.removeEventListener('mouseup', stay), { once: true })
}
