const searchForm = () => document.querySelector('.navbar-form')

/** A click on an element with `data-search-open` lays the search form over the bar; any other click takes it away. */
export function initNavbarSearch(): void {
  // On its way down: some controls keep their clicks from rising.
  document.addEventListener('click', answerClick, { capture: true })
  searchForm()?.querySelector('input')?.addEventListener('keydown', ({ key }) => key === 'Escape' && setOpen(false))
}

function answerClick({ target }: Event) {
  if (!(target instanceof Element) || target.matches('.navbar-form input')) return
  setOpen(!!target.closest('[data-search-open]') && !searchForm()?.classList.contains('open'))
}

function setOpen(isOpen: boolean) {
  searchForm()?.classList.toggle('open', isOpen)
  searchForm()?.querySelector('input')?.[isOpen ? 'focus' : 'blur']()
}
