const id = 'autoloaded-stylesheet'

/** Makes elements with `data-load-css` load that style sheet when clicked, in place of the one before. */
export function initLoadCSS(): void {
  for (const chooser of document.querySelectorAll<HTMLElement>('[data-load-css]')) {
    chooser.addEventListener('click', loadSheet)
  }
}

function loadSheet(this: HTMLElement, click: Event) {
  if (this.matches('a')) click.preventDefault()
  const href = this.dataset.loadCss
  if (!href) throw new Error('No stylesheet location defined.')
  document.getElementById(id)?.remove()
  document.head.append(Object.assign(document.createElement('link'), { id, rel: 'stylesheet', href }))
}
