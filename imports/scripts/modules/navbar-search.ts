const searchForm = () => document.querySelector('.navbar-form')

/** Makes elements with `data-search-open` show the search form over the bar when clicked. Any other click hides it. */
export function initNavbarSearch(): void {
  // In the capture phase, because some controls keep their clicks from bubbling.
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
