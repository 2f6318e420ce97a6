/** Makes elements with `data-toggle-fullscreen` switch full screen when clicked. Their icons show the state. */
export function initScreenFull(): void {
  for (const toggler of document.querySelectorAll('[data-toggle-fullscreen]')) {
    toggler.addEventListener('click', toggleFullscreen)
  }
  document.addEventListener('fullscreenchange', showState)
}

function toggleFullscreen(click: Event) {
  click.preventDefault()
  if (!document.fullscreenEnabled) return
  void (document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen())
}

function showState() {
  const isFull = document.fullscreenElement !== null
  for (const icon of document.querySelectorAll('[data-toggle-fullscreen] :is(i, em)')) {
    icon.classList.toggle('fa-compress', isFull)
    icon.classList.toggle('fa-expand', !isFull)
  }
}
