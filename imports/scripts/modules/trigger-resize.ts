/** Makes elements with `data-trigger-resize` update the page's layout that many milliseconds after a click. */
export function initTriggerResize(): void {
  for (const trigger of document.querySelectorAll('[data-trigger-resize]')) {
    trigger.addEventListener('click', resizeLater)
  }
}

function resizeLater() {
  const delay = document.querySelector<HTMLElement>('[data-trigger-resize]')?.dataset.triggerResize
  setTimeout(() => window.dispatchEvent(new Event('resize')), Number(delay || 300))
}
